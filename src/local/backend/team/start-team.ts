/*
 * Fills the world with a team's starting state: its name, three people outside it with settings
 * and skills, a join request and two invitations. The request and the invitations are dated back
 * from the current time, so their age is the same whenever the world is created.
 */
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { SeededPeople, World } from "../world.ts"
import { OSKAR, PRIYA, TEODOR } from "./individuals.ts"

export const startTeam = ({ now, people, preferences, skills, team }: World, { idris }: SeededPeople): void => {
  // Fractions work too: `daysAgo(0.2)` is 4.8 hours before now.
  const daysAgo = (days: number) => now() - days * DAY_MINUTES * MINUTE_MS

  team.names.set(idris.organizationId, "Halvorn")
  for (const person of [PRIYA, TEODOR, OSKAR]) people.signUp(person)
  // PRIYA is left out and keeps the settings that sign-up gives.
  for (const { id, onboardingCompletedAt: at } of [TEODOR, OSKAR]) {
    const settledIn = { onboardingAckAt: at, consentCardAckAt: at, migrationCompletedAt: at }
    preferences.changeSettings(id, { ...settledIn, recordingMode: "notetaker" })
  }

  skills.add(TEODOR, {
    name: "Depot visit notes",
    description: "Turn my notes from a site visit into a summary for the account.",
    body: "# Depot visit notes\n\nList who I met, what slows them down today, and what I promised to send.",
  })
  skills.add(OSKAR, {
    name: "Referral ask",
    description: "Use after a signed deal to draft a request for an introduction.",
    body: "# Referral ask\n\nName the result that they got, then ask for one introduction, in three sentences.",
  })

  team.joinRequests.add(TEODOR, idris.organizationId, daysAgo(0.2))
  team.invitations.send(idris, "hanne@halvorn.example", daysAgo(16))
  // Recent enough to be still open, which `team.test.ts` needs for its refusal of a second
  // invitation.
  team.invitations.send(idris, "lucan@halvorn.example", daysAgo(2))
}
