import { errorTagOf } from "./error-tag.ts"

/** The backend's message for error tags whose message is written for users, otherwise null. */
export const taggedErrorMessage = (error: unknown, tags: ReadonlyArray<string>): string | null =>
  (tags.includes(errorTagOf(error) ?? "") && (error as { readonly message?: string }).message) || null
