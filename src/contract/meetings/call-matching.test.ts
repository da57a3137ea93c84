/*
 * Checks how a call is matched to a calendar event, and how an occurrence's start is read from an
 * event id. Times are minutes relative to a reference time of 0, so each case can be worked out by
 * hand. The matching table merges small overrides into a default Zoom call without evidence and
 * compares a one-line outcome; two further tests look at the diagnostics that this line leaves
 * out.
 */
import { expect, test } from "vitest"
import { type CallMatchCandidate, type CallMatchInput, matchCallToCalendarEvent } from "./call-matching.ts"
import { occurrenceStartFromEventId } from "./occurrence-date.ts"
import { NOT_READ } from "./zoom-identity.ts"

const MINUTE = 60_000
const A = "https://zoom.us/j/111"
const B = "https://zoom.us/j/222"
const MEET = "https://meet.google.com/abc-defg-hij"

/** An event whose start and end are given in minutes from now. */
const event = (id: string, from: number, to: number, rest: Partial<CallMatchCandidate> = {}): CallMatchCandidate => ({
  id,
  title: "Pilot review",
  startMs: from * MINUTE,
  endMs: to * MINUTE,
  link: A,
  userDeclined: false,
  ...rest,
})

/**
 * The overrides are spread last, so a case states only what differs from a Zoom call at time 0
 * with nothing known about it.
 */
const match = (candidates: ReadonlyArray<CallMatchCandidate>, call: Partial<CallMatchInput>) =>
  matchCallToCalendarEvent({
    candidates,
    observedLink: null,
    zoomIdentity: NOT_READ,
    zoomTitle: null,
    recallTitle: null,
    callPlatform: "zoom",
    referenceMs: 0,
    linkGraceMs: 5 * MINUTE,
    matchesSoleMeetingInProgress: false,
    ...call,
  })

const outcome = (...args: Parameters<typeof match>) => {
  const result = match(...args)
  return result._tag === "matched" ? `${result.eventId} by ${result.matchedBy}` : result.reason
}

/**
 * Both this event and the next are in progress at time 0, so only a title or link can tell them
 * apart.
 */
const now = event("a", -5, 25)
const other = event("b", -1, 29, { title: "Renewal", link: B })
/**
 * Differs from the event's title in case and punctuation, which normalising removes: both compare
 * as "pilot review".
 */
const titled = { zoomTitle: "Pilot Review!" }
const linked = { observedLink: `${A}?pwd=x` }
/**
 * The title is a generic one and counts as no evidence, which leaves room for the guess.
 */
const guess = { matchesSoleMeetingInProgress: true, zoomTitle: "Zoom Meeting" }
const read = (link: string | null, zoomTitle: string | null = null) =>
  ({ zoomIdentity: { kind: "read", link }, zoomTitle }) as const

// Many cases sit on a boundary. A start at 15 is exactly the title's lead and matches, while 16
// does not. An end at -5 plus 5 minutes of grace reaches 0 and matches, but not one millisecond
// later. With starts at 2 and -2 and neither event in progress, both distances are 2 minutes, so
// the first candidate wins.
test.each<[string, Array<CallMatchCandidate>, Partial<CallMatchInput>, string]>([
  ["a title within its lead", [event("a", 15, 45)], titled, "a by zoom_title"],
  ["a title before its lead", [event("a", 16, 45)], titled, "no_match"],
  ["a title of an event on another platform", [event("a", 0, 30, { link: MEET })], titled, "no_match"],
  ["a title on an unknown platform", [now], { ...titled, callPlatform: null }, "no_match"],
  ["equal titles, one in progress", [event("b", 10, 40), now], titled, "a by zoom_title"],
  ["equal titles, both near", [event("b", 3, 40), now], titled, "no_match"],
  ["equal titles, the near one not begun", [event("b", 3, 9), event("a", 10, 40)], titled, "no_match"],
  ["the window's title", [now, other], { recallTitle: "Renewal" }, "b by recall_title"],
  ["one link, in progress before about to start", [event("b", 1, 30), event("a", -20, 1)], linked, "a by link"],
  ["one link, the nearest start", [event("b", -20, 30), now], linked, "a by link"],
  ["one link, equal distance", [event("a", 2, 30), event("b", -2, -1)], linked, "a by link"],
  ["a link at the end of its grace", [event("a", -30, -5)], linked, "a by link"],
  ["a link after its grace", [event("a", -30, -5)], { ...linked, referenceMs: 1 }, "no_match"],
  ["times that didn't parse", [event("a", Number.NaN, 30)], linked, "no_match"],
  ["Zoom's link before its title", [now, other], read(B, "Pilot review"), "b by link"],
  ["Zoom's title before the observed link", [now, other], { ...linked, ...read(null, "Renewal") }, "b by zoom_title"],
  ["a read that says nothing", [now], { ...linked, ...read(null, "Chat") }, "a by link"],
  ["a read that says nothing: no grace", [event("a", 1, 30)], { ...linked, ...read(null, "Chat") }, "no_match"],
  ["a read beside a Meet call", [now, other], { ...linked, ...read(B), callPlatform: "google_meet" }, "a by link"],
  ["the only meeting", [now, { ...other, userDeclined: true }], guess, "a by single_meeting"],
  ["two meetings", [now, other], guess, "no_evidence"],
  ["the only meeting, answer unknown", [{ ...now, userDeclined: null }], guess, "no_evidence"],
  ["the only meeting, on another platform", [{ ...now, link: MEET }], guess, "no_evidence"],
  ["the only meeting, against evidence", [now], { ...guess, observedLink: B }, "no_match"],
  ["nothing at all", [], {}, "no_evidence"],
  ["an empty calendar", [], linked, "no_candidates"],
])("matching: %s", (_name, candidates, call, expected) => expect(outcome(candidates, call)).toBe(expected))

// The Zoom title picks "a" and the observed link picks "b": the title wins, and the link is
// reported both as a contradiction and as a disagreement.
test("evidence that points to another event is reported", () => {
  expect(match([now, other], { ...titled, observedLink: B, recallTitle: "Zoom Meeting" }).diagnostics).toEqual({
    candidateCount: 2,
    zoom: { reason: "matched", generic: false, survivorCount: 1 },
    recall: { reason: "generic", generic: true, survivorCount: 0 },
    linkEventId: "b",
    zoomIdentityRead: false,
    contradicted: { by: "link", eventId: "b" },
    linkDisagrees: true,
  })
})

// The link event is null because, after a Zoom read, that field describes Zoom's link B and not
// the observed link A.
test("a Zoom identity that fits no event overrides a matching link, which is reported", () => {
  expect(match([now], { ...linked, ...read(B) })).toMatchObject({
    reason: "no_match",
    matchedByWithoutZoomIdentity: "link",
    diagnostics: { zoomIdentityRead: true, linkEventId: null },
  })
})

// A bare date means midnight UTC. February 30 and hour 24 roll over to another day, so they no
// longer equal what was written, and year 99 is below the accepted range.
test.each([
  ["abc_20240315", "2024-03-15T00:00:00.000Z"],
  ["abc_20240315T143000Z", "2024-03-15T14:30:00.000Z"],
  ["abc_20240230", undefined],
  ["abc_20240315T240000Z", undefined],
  ["abc_00990315", undefined],
  ["abc", undefined],
])("the occurrence %s starts at %s", (id, start) => expect(occurrenceStartFromEventId(id)?.toISOString()).toBe(start))
