import { emailLocalPart } from "./email-local-part.ts"

interface Named {
  readonly name?: string | null | undefined
  readonly email?: string | null | undefined
}

/** For greetings, so that the last resort reads "Hello, there". */
export const userDisplayName = (user: Named | null | undefined): string =>
  user?.name?.trim() || emailLocalPart(user?.email ?? "") || "there"
