import { errorTagOf } from "./error-tag.ts"

/** The backend's own words, for the error tags whose message is written for users. Otherwise null. */
export const taggedErrorMessage = (error: unknown, tags: ReadonlyArray<string>): string | null =>
  (tags.includes(errorTagOf(error) ?? "") && (error as { readonly message?: string }).message) || null
