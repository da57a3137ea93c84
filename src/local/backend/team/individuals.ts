import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { Person } from "../people/people-store.ts"

const individual = (number: number, name: string, email: string, onboardingCompletedAt: string | null): Person => {
  const id = UserId.make(`7c3e9b52-41d8-4f06-a7c4-2e8b5d90f10${number}`)
  const organizationId = OrganizationId.make(`c25a80d7-93be-4c1a-8e57-6f4d1b27a90${number}`)
  return { id, organizationId, name, email, providerUserId: `google-oauth2|${id}`, onboardingCompletedAt }
}

// Users outside the team, each alone in an organisation.

/** Has signed up, but hasn't even accepted the terms. */
export const PRIYA = individual(1, "Priya Lindqvist", "priya@halvorn.example", null)
/** Has used Orvo alone for a while, and has asked to join the team. */
export const TEODOR = individual(2, "Teodor Vance", "teodor@halvorn.example", "2026-03-04T14:00:00.000Z")
/** A freelance seller who already has content. Has an address at a public mail domain, and signs in by email. */
export const OSKAR: Person = {
  ...individual(3, "Oskar Fenn", "oskar@postbox.example", "2026-03-05T10:00:00.000Z"),
  providerUserId: "auth0|oskar-fenn",
}
