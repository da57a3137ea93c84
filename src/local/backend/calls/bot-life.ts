import type { UserId } from "#contract/common/identifiers.ts"
import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { type CallStep, conversationAt, hostedBy } from "#local/recording-sdk/call-script.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { ARRIVAL_TAKES_MS, RECORDING_STARTS_AFTER_MS, REMOVAL_TAKES_MS } from "./bot-progress.ts"
import type { NewBotSession } from "./call-store.ts"
import type { BotSession } from "./call.ts"

/** How long before the meeting's start the host begins to admit participants. */
const ROOM_OPENS_BEFORE_MS = 5 * MINUTE_MS
const WAITING_ROOM_PATIENCE_MS = 10 * MINUTE_MS
const WORDS_PER_UPDATE = 3

/** The meeting on this link that is running or comes next: the occurrences of a series share one link. */
export const meetingAt = (world: World, ownerId: UserId, link: string): CalendarMeeting | undefined =>
  world.calendar
    .meetingsOf(world.people.byId.get(ownerId)!)
    .find(({ endTime, meetingLink }) => Date.parse(endTime) > world.now() && linksMatch(meetingLink, link))

/** The user's live bot for this meeting link. A user has at most one bot in each call. */
export const botAt = ({ calls }: World, ownerId: UserId, link: string): BotSession | undefined =>
  calls.botSessions.find((bot) => bot.ownerId === ownerId && bot.endedAt === null && linksMatch(bot.link, link))

/** Feeds the scripted call to the bot's session, with the bot's owner as the host. */
const playCall = ({ after, calls, now, people }: World, bot: BotSession): void => {
  const owner = people.byId.get(bot.ownerId)!
  const { endsAt, steps } = conversationAt(bot.link)
  const whileInCall = (ms: number, run: () => void) => after(ms, () => bot.endedAt === null && run())
  const recordingSinceMs = bot.admittedAfterMs + RECORDING_STARTS_AFTER_MS

  const play = (step: CallStep, index: number): void => {
    const { email, id, isHost, name } = step.who
    if (step.does !== "say") {
      const event = { sourceParticipantId: String(id), kind: step.does, label: name, email, isHost }
      return void whileInCall(step.at, () => calls.observeParticipant(bot, { ...event, observedAt: now() }))
    }
    const words = step.text.split(" ")
    const updates = Math.ceil(words.length / WORDS_PER_UPDATE)
    for (let update = 1; update <= updates; update++) {
      whileInCall(step.at + (step.lasts * update) / updates, () =>
        calls.addUtterance(bot, {
          participantId: String(id),
          participantName: name,
          utteranceId: `${bot.id}:${index}`,
          spokenStartRelative: (recordingSinceMs + step.at) / 1000,
          text: words.slice(0, update * WORDS_PER_UPDATE).join(" "),
          isFinal: update === updates,
        }),
      )
    }
  }
  hostedBy(owner, steps).forEach(play)
  whileInCall(endsAt, () => calls.end(bot))
}

const endBot = ({ calls }: World, bot: BotSession, ending: BotSession["ending"], inMs = 0): void => {
  if (bot.endedAt !== null) return
  bot.ending = ending
  calls.end(bot, inMs)
}

export const removeBot = (world: World, bot: BotSession): void => endBot(world, bot, "removed", REMOVAL_TAKES_MS)

/** A bot that is sent early stays in the waiting room until the meeting opens, and gives up after ten minutes. */
export const sendBot = (world: World, about: Omit<NewBotSession, "platform">): BotSession => {
  const meeting = meetingAt(world, about.ownerId, about.link)
  const opensInMs = meeting ? Date.parse(meeting.startTime) - ROOM_OPENS_BEFORE_MS - world.now() : 0
  const waitMs = Math.max(ARRIVAL_TAKES_MS, opensInMs)
  const platform = detectMeetingPlatform(about.link)
  const bot = world.calls.addBotSession({ ...about, platform }, waitMs)
  if (waitMs > WAITING_ROOM_PATIENCE_MS) world.after(WAITING_ROOM_PATIENCE_MS, () => endBot(world, bot, "not_admitted"))
  else world.after(waitMs + RECORDING_STARTS_AFTER_MS, () => bot.endedAt === null && playCall(world, bot))
  return bot
}
