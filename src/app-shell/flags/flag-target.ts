import type { SignedInUser } from "#web/api/account/signed-in-user.ts"

export interface FeatureFlagTargetAttributes {
  readonly email: string
  readonly organizationId: string
}

export interface FeatureFlagTarget {
  readonly identifier: string
  readonly name: string
  readonly attributes: FeatureFlagTargetAttributes
}

const SPELLED_OUT: Readonly<Record<string, string>> = { "+": "plus", "'": "apostrophe", "&": "and" }

const utf8Hex = (character: string): string =>
  Array.from(new TextEncoder().encode(character), (byte) => byte.toString(16).padStart(2, "0"))
    .join("")
    .toUpperCase()

/** The flag service refuses a target whose name has other characters than these. */
const encodeName = (email: string): string =>
  email.replace(/[^\p{L}\d .@_-]/gu, (character) => ` ${SPELLED_OUT[character] ?? utf8Hex(character)} `)

export const flagTargetOf = ({
  id,
  email,
  organizationId,
}: Pick<SignedInUser, "id" | "email" | "organizationId">): FeatureFlagTarget => ({
  identifier: id,
  name: encodeName(email),
  attributes: { email, organizationId },
})
