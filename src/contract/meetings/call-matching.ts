/*
 * Decides which calendar event a call belongs to by turning titles and links into votes for events
 * and taking the first vote that names one. The entry point at the end first asks whether a Zoom
 * read outranks the rest, which selects one of two orders of votes. Both paths gather the same
 * evidence and share one decision step, which also records later evidence that disagrees. The
 * functions keep no state and read no clock: the time comes in with the input.
 */
import type { CALL_MATCH_UNMATCHED_REASONS } from "./call-resolution.ts"
import { comparableCallTitle } from "./call-title.ts"
import { linksMatch, meetingKey } from "../meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "../meeting-link/platforms.ts"
import type { MeetingPlatform } from "./meeting-platform.ts"
import { hasCallEvidence, NOT_READ, type ZoomIdentity, zoomOrderLink } from "./zoom-identity.ts"

/**
 * Applies before the start only; a title stops matching as soon as the event ends.
 */
export const TITLE_MATCH_LEAD_MS = 15 * 60_000
/**
 * Used twice: to separate events with equal titles, and to find the sole meeting for a guess.
 */
export const SOLE_MEETING_LEAD_MS = 5 * 60_000

export const CALL_MATCH_METHODS = ["zoom_title", "link", "recall_title", "single_meeting"] as const
type CallMatchMethod = (typeof CALL_MATCH_METHODS)[number]

/** A calendar event. A time that couldn't be parsed is NaN, and lies in no window. */
export interface CallMatchCandidate {
  readonly id: string
  readonly title: string | null
  readonly startMs: number
  readonly endMs: number
  readonly link: string | null
  /**
   * Null means that the answer is unknown, which is enough to rule out a guess but not a match by
   * title or link.
   */
  readonly userDeclined: boolean | null
}

export interface CallMatchInput {
  /** Their order breaks ties. */
  readonly candidates: ReadonlyArray<CallMatchCandidate>
  readonly observedLink: string | null
  readonly zoomIdentity: ZoomIdentity
  readonly zoomTitle: string | null
  readonly recallTitle: string | null
  readonly callPlatform: MeetingPlatform | null
  readonly referenceMs: number
  /** How far before an event's start and after its end its link still matches. */
  readonly linkGraceMs: number
  readonly matchesSoleMeetingInProgress: boolean
}

export interface CallTitleEvaluation {
  readonly reason: "absent" | "generic" | "platform_unknown" | "matched" | "no_match" | "ambiguous"
  readonly generic: boolean
  /**
   * Counts the events left after the time, title and platform checks. It is 2 or more when the
   * reason is "ambiguous", and 0 when the title was not compared.
   */
  readonly survivorCount: number
}

export interface CallMatchDiagnostics {
  readonly candidateCount: number
  readonly zoom: CallTitleEvaluation
  readonly recall: CallTitleEvaluation
  /**
   * Comes from Zoom's link when a Zoom identity is used, otherwise from the observed link.
   */
  readonly linkEventId: string | null
  readonly zoomIdentityRead: boolean
  /** The first weaker evidence that points to another event. */
  readonly contradicted: { readonly by: CallMatchMethod; readonly eventId: string } | null
  /** The observed link names another meeting than the chosen event's link. */
  readonly linkDisagrees: boolean
}

export type CallMatchResult = { readonly diagnostics: CallMatchDiagnostics } & (
  | { readonly _tag: "matched"; readonly eventId: string; readonly matchedBy: CallMatchMethod }
  | {
      readonly _tag: "unmatched"
      readonly reason: (typeof CALL_MATCH_UNMATCHED_REASONS)[number]
      /**
       * What would have matched had the Zoom identity not taken precedence; null on the path
       * without one.
       */
      readonly matchedByWithoutZoomIdentity: CallMatchMethod | null
    }
)

/** The event that one kind of evidence points to. */
type Vote = readonly [CallMatchMethod, CallMatchCandidate | null]

/**
 * Both bounds are inclusive. A NaN time makes its comparison false, so no extra check is needed.
 */
const isWithin = ({ endMs, startMs }: CallMatchCandidate, at: number, before = 0, after = 0): boolean =>
  startMs - before <= at && at <= endMs + after

const isKnown = (platform: MeetingPlatform | null): platform is MeetingPlatform =>
  platform !== null && platform !== "unknown"

/**
 * The key is checked first because a link can belong to a platform without naming a meeting.
 */
const isOnPlatform = ({ link }: CallMatchCandidate, platform: MeetingPlatform): boolean =>
  meetingKey(link) !== null && detectMeetingPlatform(link) === platform

/**
 * Gives null for several events as well as for none, so callers never pick arbitrarily.
 */
const theOnly = (events: ReadonlyArray<CallMatchCandidate>): CallMatchCandidate | null =>
  events.length === 1 ? events[0]! : null

export const evaluateTitleMatch = (
  title: string | null,
  candidates: ReadonlyArray<CallMatchCandidate>,
  callPlatform: MeetingPlatform | null,
  referenceMs: number,
): { readonly evaluation: CallTitleEvaluation; readonly event: CallMatchCandidate | null } => {
  const result = (
    reason: CallTitleEvaluation["reason"],
    survivorCount = 0,
    event: CallMatchCandidate | null = null,
  ) => ({
    evaluation: { reason, generic: reason === "generic", survivorCount },
    event,
  })
  // The order of these exits fixes the reported reason: a generic title on an unknown platform is
  // "generic", not "platform_unknown".
  if (!title?.trim()) return result("absent")
  const comparable = comparableCallTitle(title)
  if (comparable === null) return result("generic")
  if (!isKnown(callPlatform)) return result("platform_unknown")

  // An event with a generic title compares as null and can't equal the call's title, which is not
  // null here.
  const survivors = candidates.filter(
    (event) =>
      isWithin(event, referenceMs, TITLE_MATCH_LEAD_MS) &&
      comparableCallTitle(event.title) === comparable &&
      isOnPlatform(event, callPlatform),
  )
  if (survivors.length === 0) return result("no_match")
  const nearest = theOnly(survivors.filter((event) => isWithin(event, referenceMs, SOLE_MEETING_LEAD_MS)))
  // A single survivor wins even before it begins. Among several, one must be alone within 5
  // minutes and already in progress: with starts at -5 and 10 minutes the first wins, but with -5
  // and 3 both are near and the result is ambiguous.
  const chosen = theOnly(survivors) ?? (nearest && isWithin(nearest, referenceMs) ? nearest : null)
  return result(chosen ? "matched" : "ambiguous", survivors.length, chosen)
}

/** A personal room has one link for many events: the one in progress wins, then the one that starts nearest to now. */
export const matchByLink = (
  link: string | null,
  candidates: ReadonlyArray<CallMatchCandidate>,
  referenceMs: number,
  graceMs: number,
): CallMatchCandidate | null => {
  const hits = candidates.filter(
    (event) => isWithin(event, referenceMs, graceMs, graceMs) && linksMatch(link, event.link),
  )
  const inProgress = hits.filter((event) => isWithin(event, referenceMs))
  const distance = ({ startMs }: CallMatchCandidate) => Math.abs(startMs - referenceMs)
  // The sort is stable and works on a copy, so events at equal distance keep the order of the
  // candidates.
  return (
    (inProgress.length > 0 ? inProgress : hits).toSorted((one, other) => distance(one) - distance(other))[0] ?? null
  )
}

/**
 * The Zoom identity is passed as not read, so only the observed link and the two titles count
 * here.
 */
const hasOwnEvidence = ({ callPlatform, observedLink, recallTitle, zoomTitle }: CallMatchInput): boolean =>
  hasCallEvidence({ meetingLink: observedLink, zoomIdentity: NOT_READ, zoomTitle, recallTitle, platform: callPlatform })

/** This is a guess, so it applies only to a call without any evidence, and only if nothing contradicts it. */
export const matchSoleMeetingInProgress = (input: CallMatchInput): CallMatchCandidate | null => {
  if (!input.matchesSoleMeetingInProgress || hasOwnEvidence(input)) return null
  const { callPlatform, candidates, referenceMs } = input
  // Events with an unknown answer stay in the count on purpose. One accepted and one unknown event
  // make two, so there is no sole meeting; dropping the unknown one earlier would turn that into a
  // guess.
  const sole = theOnly(
    candidates.filter((event) => event.userDeclined !== true && isWithin(event, referenceMs, SOLE_MEETING_LEAD_MS)),
  )
  // Covers no sole event as well as an unknown answer, since both differ from false.
  if (sole?.userDeclined !== false || meetingKey(sole.link) === null) return null
  // An unknown call platform can't contradict the event, so the guess stands.
  return !isKnown(callPlatform) || isOnPlatform(sole, callPlatform) ? sole : null
}

export const contradictingPick = (
  chosen: CallMatchCandidate,
  others: ReadonlyArray<Vote>,
): CallMatchDiagnostics["contradicted"] => {
  const [by, event] = others.find(([, other]) => other !== null && other.id !== chosen.id) ?? []
  return by && event ? { by, eventId: event.id } : null
}

/** Finds the events that both titles and the link point to. */
const gatherEvidence = (input: CallMatchInput, link: string | null, zoomIdentityRead: boolean) => {
  const { callPlatform, candidates, linkGraceMs, referenceMs } = input
  const zoom = evaluateTitleMatch(input.zoomTitle, candidates, callPlatform, referenceMs)
  const recall = evaluateTitleMatch(input.recallTitle, candidates, callPlatform, referenceMs)
  const linkEvent = matchByLink(link, candidates, referenceMs, linkGraceMs)
  // The last two fields are defaults: they need a chosen event, so they are filled in on a match
  // and stay as they are otherwise.
  const diagnostics: CallMatchDiagnostics = {
    candidateCount: candidates.length,
    zoom: zoom.evaluation,
    recall: recall.evaluation,
    linkEventId: linkEvent?.id ?? null,
    zoomIdentityRead,
    contradicted: null,
    linkDisagrees: false,
  }
  const byZoomTitle: Vote = ["zoom_title", zoom.event]
  const byLink: Vote = ["link", linkEvent]
  const byRecallTitle: Vote = ["recall_title", recall.event]
  return { byZoomTitle, byLink, byRecallTitle, diagnostics }
}

/** The first vote for an event wins. Later votes and the witnesses are only reported if they contradict it. */
const decide = (
  { observedLink }: CallMatchInput,
  diagnostics: CallMatchDiagnostics,
  votes: ReadonlyArray<Vote>,
  witnesses: ReadonlyArray<Vote> = [],
): CallMatchResult | null => {
  // If no vote names an event the index is -1, the lookup gives undefined, and the result is null
  // for the caller to replace with a reason. Votes before the index are all empty, so only those
  // after it can contradict.
  const place = votes.findIndex(([, event]) => event !== null)
  const [matchedBy, event] = votes[place] ?? []
  if (!matchedBy || !event) return null
  return {
    _tag: "matched",
    eventId: event.id,
    matchedBy,
    diagnostics: {
      ...diagnostics,
      contradicted: contradictingPick(event, [...votes.slice(place + 1), ...witnesses]),
      linkDisagrees: meetingKey(observedLink) !== null && !linksMatch(observedLink, event.link),
    },
  }
}

const whyNoneFits = ({ candidates }: CallMatchInput) => (candidates.length === 0 ? "no_candidates" : "no_match")

/**
 * The guess comes last, and a call with any evidence of its own gets none. Without a match,
 * "no_evidence" is kept apart from evidence that fitted no event.
 */
export const matchWithoutZoomIdentity = (input: CallMatchInput): CallMatchResult => {
  const { byLink, byRecallTitle, byZoomTitle, diagnostics } = gatherEvidence(input, input.observedLink, false)
  return (
    decide(input, diagnostics, [
      byZoomTitle,
      byLink,
      byRecallTitle,
      ["single_meeting", matchSoleMeetingInProgress(input)],
    ]) ?? {
      _tag: "unmatched",
      reason: hasOwnEvidence(input) ? whyNoneFits(input) : "no_evidence",
      matchedByWithoutZoomIdentity: null,
      diagnostics,
    }
  )
}

/** Zoom's own data takes precedence: the observed link may be left over from the previous call. */
export const matchWithZoomIdentity = (input: CallMatchInput, zoomLink: string | null): CallMatchResult => {
  const { candidates, linkGraceMs, observedLink, referenceMs } = input
  const { byLink, byRecallTitle, byZoomTitle, diagnostics } = gatherEvidence(input, zoomLink, true)
  // The grace varies by use: none when this vote may choose the event, the full grace when it is
  // only reported.
  const byObservedLink = (graceMs: number): Vote => [
    "link",
    matchByLink(observedLink, candidates, referenceMs, graceMs),
  ]
  // True when Zoom's link is absent and its title fits no event, for example a title of "Chat". A
  // link that names a meeting counts as an answer even if no event has it.
  const zoomSaysNothing = meetingKey(zoomLink) === null && byZoomTitle[1] === null
  // The recording SDK's title is only a witness here: it can contradict the choice but never make
  // it. The observed link gets a vote only when Zoom says nothing, so it can't override a Zoom
  // link that fits no event.
  return (
    decide(input, diagnostics, zoomSaysNothing ? [byObservedLink(0)] : [byLink, byZoomTitle], [byRecallTitle]) ?? {
      _tag: "unmatched",
      reason: whyNoneFits(input),
      matchedByWithoutZoomIdentity:
        [byObservedLink(linkGraceMs), byRecallTitle].find(([, event]) => event)?.[0] ?? null,
      diagnostics,
    }
  )
}

/**
 * Finds the calendar event of a call, or the reason why there is none, and reports what each piece of evidence showed.
 */
export const matchCallToCalendarEvent = (input: CallMatchInput): CallMatchResult => {
  // Null unless the call is on Zoom and the read offers a usable link or title; the read is then
  // ignored entirely.
  const read = zoomOrderLink(input.zoomIdentity, input.zoomTitle, input.callPlatform)
  return read ? matchWithZoomIdentity(input, read.link) : matchWithoutZoomIdentity(input)
}
