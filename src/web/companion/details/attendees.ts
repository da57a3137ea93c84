import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { CalendarParticipant } from "#web/api/calendar/calendar-meeting.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"

type MaybeText = string | null | undefined

export const normalizePersonName = (name: string): string =>
  name
    .trim()
    .toLowerCase()
    .replace(/[\s._-]+/g, " ")

const localPartOf = (email: string): string => email.split("@", 1)[0]!

/** "jane.doe@example.com" gives "Jane Doe". A local part without separators may be no name, and stays as it is. */
const personNameFromEmail = (email: string): string => {
  const localPart = localPartOf(email)
  if (!/[._-]/.test(localPart)) return localPart
  const words = localPart.split(/[._-]/).filter((word) => word !== "")
  return words.map((word) => word.replace(/^./u, (first) => first.toUpperCase())).join(" ") || localPart
}

interface Named {
  readonly name: MaybeText
  readonly email: MaybeText
  readonly isYou: boolean
  readonly currentUserName: MaybeText
}

export const attendeeDisplayName = ({ currentUserName, email, isYou, name }: Named): string | null =>
  name?.trim() || (isYou && currentUserName?.trim()) || personNameFromEmail(email?.trim() ?? "") || null

/** Meeting platforms often give no e-mail address, so a name counts too. */
export const isCurrentUserParticipant = (
  { email, name }: LiveParticipant,
  userEmail: MaybeText,
  userName: MaybeText,
): boolean => {
  const ownEmail = userEmail?.trim().toLowerCase() ?? ""
  if (ownEmail !== "" && email?.trim().toLowerCase() === ownEmail) return true
  const theirName = normalizePersonName(name ?? "")
  return theirName !== "" && [userName ?? "", localPartOf(ownEmail)].map(normalizePersonName).includes(theirName)
}

export const isBotParticipant = ({ name }: LiveParticipant, botDisplayName: MaybeText): boolean => {
  if (!name?.trim()) return false
  return name === botDisplayName || (name.startsWith(PRODUCT_NAME) && name.endsWith("- Recording"))
}

/** Without those who declined, and without meeting rooms. */
export const calendarAttendeesToParticipants = (
  attendees: ReadonlyArray<CalendarParticipant>,
): ReadonlyArray<LiveParticipant> =>
  attendees
    .filter(({ resource, responseStatus }) => responseStatus !== "declined" && !resource)
    .map(({ email, name }, providerId) => ({
      providerId,
      name,
      isHost: false,
      email: email || null,
      role: "unknown",
      platform: null,
      status: "active",
    }))

/** Gives a participant without an address that of the calendar's attendee of the same name. */
export const fillAttendeeEmails = (
  participants: ReadonlyArray<LiveParticipant>,
  attendees: ReadonlyArray<CalendarParticipant>,
): ReadonlyArray<LiveParticipant> =>
  participants.map((participant) => {
    if (participant.email || !participant.name) return participant
    const wanted = normalizePersonName(participant.name)
    const email = attendees.find(({ name }) => name !== null && normalizePersonName(name) === wanted)?.email
    return email ? { ...participant, email } : participant
  })
