import { Option, Schema } from "effect"
import { matchesSuffix, parseUrlSafely } from "#contract/common/url.ts"
import { MEETING_PLATFORMS } from "#contract/meeting-link/platforms.ts"
import { sanitizeMessageLink } from "./message-link.ts"
import { SCHEDULER_DOMAINS, SCHEDULER_MEETINGS_HOST } from "./scheduler-settings.ts"

const nullish = <S extends Schema.Top>(schema: S) => Schema.optional(Schema.NullOr(schema))
const record = <const Fields extends Schema.Struct.Fields>(fields: Fields) => nullish(Schema.Struct(fields))

const Instant = nullish(Schema.Union([Schema.Finite, Schema.String]))
const Text = nullish(Schema.String)

const BookingSignal = Schema.Struct({ meetingBookSucceeded: Schema.optional(Schema.Boolean) })

const BookedTimes = Schema.Struct({
  meetingsPayload: record({
    bookingResponse: record({
      postResponse: record({ timerange: record({ start: Instant }) }),
      event: record({ startTime: Instant }),
      startTime: Instant,
    }),
  }),
})

const PLACE = { conferenceUrl: Text, videoConferenceUrl: Text, location: Text }
const BookedPlaces = Schema.Struct({
  meetingsPayload: record({
    bookingResponse: record({ postResponse: record(PLACE), event: record(PLACE), joinUrl: Text }),
  }),
})

/** A frame without an origin of its own calls itself "null". */
export const isSchedulerOrigin = (origin: string, schedulerOrigin: string): boolean => {
  const url = parseUrlSafely(origin)
  if (url?.protocol !== "https:") return false
  return url.origin === schedulerOrigin || SCHEDULER_DOMAINS.some((domain) => matchesSuffix(url.hostname, domain))
}

/** Epoch milliseconds, also written out, or a date. */
const toStart = (value: number | string): Date | null => {
  if (typeof value === "string" && value.trim() === "") return null
  const start = new Date(Number.isFinite(Number(value)) ? Number(value) : value)
  return Number.isNaN(start.getTime()) ? null : start
}

const MEETING_HOSTS = [
  SCHEDULER_MEETINGS_HOST,
  ...MEETING_PLATFORMS.flatMap(({ platform, suffixes }) =>
    ["zoom", "google_meet", "microsoft_teams"].includes(platform) ? suffixes : [],
  ),
]

const isMeetingLink = (link: string): boolean => {
  const host = parseUrlSafely(link)?.hostname
  return host !== undefined && MEETING_HOSTS.some((suffix) => matchesSuffix(host, suffix))
}

/** A location may be a street address, or a link to a map. */
const bookingJoinUrl = (data: unknown): string => {
  const decoded = Option.getOrNull(Schema.decodeUnknownOption(BookedPlaces)(data))
  const { event, joinUrl, postResponse } = decoded?.meetingsPayload?.bookingResponse ?? {}
  const linksOf = (texts: ReadonlyArray<string | null | undefined>) =>
    texts.map((text) => sanitizeMessageLink(text ?? "")).filter(Boolean)
  const [link] = linksOf([
    event?.conferenceUrl,
    event?.videoConferenceUrl,
    postResponse?.conferenceUrl,
    postResponse?.videoConferenceUrl,
    joinUrl,
  ])
  return link ?? linksOf([event?.location, postResponse?.location]).find(isMeetingLink) ?? ""
}

export type SchedulerMessage =
  | { readonly kind: "ignored" | "unreadable" }
  | { readonly kind: "booked"; readonly startsAt: Date; readonly joinUrl: string }

/** Any page can send messages to this one, so nothing is read before the sender's origin has been checked. */
export const readSchedulerMessage = (
  { data, origin }: Pick<MessageEvent<unknown>, "data" | "origin">,
  schedulerOrigin: string,
): SchedulerMessage => {
  if (!isSchedulerOrigin(origin, schedulerOrigin)) return { kind: "ignored" }
  const signal = Option.getOrNull(Schema.decodeUnknownOption(BookingSignal)(data))
  if (!signal?.meetingBookSucceeded) return { kind: "ignored" }

  const decoded = Option.getOrNull(Schema.decodeUnknownOption(BookedTimes)(data))
  const booking = decoded?.meetingsPayload?.bookingResponse
  const start = booking?.postResponse?.timerange?.start ?? booking?.event?.startTime ?? booking?.startTime
  const startsAt = start === null || start === undefined ? null : toStart(start)
  return startsAt ? { kind: "booked", startsAt, joinUrl: bookingJoinUrl(data) } : { kind: "unreadable" }
}
