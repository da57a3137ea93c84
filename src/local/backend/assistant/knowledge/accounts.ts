import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { isColleague } from "../../people/people-store.ts"
import type { Turn } from "../turns/turn.ts"
import { meetingOfRun } from "./automation-run.ts"
import type { Deal } from "./deal.ts"

/** A customer company. Its key is the first label of its email domain and the first word of its name: "vessim". */
export interface Account {
  readonly key: string
  readonly name: string
}

const keyOf = (email: string) =>
  email
    .slice(email.lastIndexOf("@") + 1)
    .split(".")[0]!
    .toLowerCase()

export const wordsOf = (text: string): ReadonlyArray<string> => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

export const mentions = (text: string, { key }: Account): boolean => wordsOf(text).includes(key)

export const accountOfDeal = ({ company, contact }: Deal): Account => ({ key: keyOf(contact.email), name: company })

export const guestsOf = ({ person }: Turn, { participants }: CalendarMeeting) =>
  participants.filter(
    ({ email, resource, responseStatus }) => !resource && responseStatus !== "declined" && !isColleague(person, email),
  )

/** The customer who takes part in the meeting. Undefined for an internal meeting. */
export const accountOfMeeting = (turn: Turn, meeting: CalendarMeeting): Account | undefined => {
  const [guest] = guestsOf(turn, meeting)
  if (!guest) return undefined
  const key = keyOf(guest.email)
  const heading = meeting.title.split(":")[0]!
  return { key, name: wordsOf(heading)[0] === key ? heading : key.charAt(0).toUpperCase() + key.slice(1) }
}

/** The deals that the user may see: a seller's own, or the whole team's for an admin. */
export const dealsOpenTo = ({ person, world }: Turn): ReadonlyArray<Deal> =>
  world.assistant.deals.filter(
    ({ ownerId }) =>
      ownerId === person.id ||
      (world.people.admins.has(person.id) && world.people.byId.get(ownerId)?.organizationId === person.organizationId),
  )

/** The customers of the user's deals, then those of their meetings. May contain duplicates. */
export const knownAccounts = (turn: Turn): ReadonlyArray<Account> => [
  ...dealsOpenTo(turn).map(accountOfDeal),
  ...turn.world.calendar.meetingsOf(turn.person).flatMap((meeting) => accountOfMeeting(turn, meeting) ?? []),
]

/** The customer that a text mentions, by the company's name or by the contact's first name. */
export const accountIn = (turn: Turn, text: string): Account | undefined => {
  const words = new Set(wordsOf(text))
  const byContact = dealsOpenTo(turn).find(({ contact }) => words.has(wordsOf(contact.name)[0]!))
  return knownAccounts(turn).find(({ key }) => words.has(key)) ?? (byContact && accountOfDeal(byContact))
}

/** The customer that the user's message mentions, else the one in the meeting for which an automation runs. */
export const accountAskedFor = (turn: Turn): Account | undefined => {
  const meeting = meetingOfRun(turn)
  return accountIn(turn, turn.text) ?? (meeting && accountOfMeeting(turn, meeting))
}

/**
 * The customer named in the message, else in an earlier question, else in the thread's title, else among the speakers of
 * its calls, else in the workspace's name.
 */
export const accountInFocus = (turn: Turn): Account | undefined => {
  const { thread, world } = turn
  const asked = thread.messages.filter(({ role }) => role === "user").slice(-10)
  const workspace = world.workspaces.all.find(({ id }) => id === thread.workspaceId)
  const speakers = world.calls
    .all()
    .filter(({ threadId }) => threadId === thread.id)
    .flatMap(({ transcript }) => transcript.map(({ participantName }) => participantName))
  const clues = [
    ...asked.map(({ content }) => content).toReversed(),
    thread.title,
    speakers.join(" "),
    workspace?.name ?? "",
  ]
  return accountAskedFor(turn) ?? clues.map((clue) => accountIn(turn, clue)).find(Boolean)
}
