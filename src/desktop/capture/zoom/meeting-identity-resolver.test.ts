/*
 * Drives the identity resolver, the read behind it and the native bindings over a fake module with
 * scripted link and topic answers. Time is the test's own clock, so `resultOf` and `advance`
 * decide how much of the five-second budget has passed. Beside the result, the tests check the
 * module calls, the summary log line and the reports of calls that couldn't be identified.
 */
import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { answering, HANGS, loaderOf } from "../native/native-modules.fixture.ts"
import { loadNativeZoomMeetingIdentityAddon } from "../native/zoom-meeting-identity-addon.ts"
import { makeLocalSdk } from "../sdk/local-sdk.fixture.ts"
import { makeMeetingIdentityResolver, makeUnsupportedMeetingIdentityResolver } from "./meeting-identity-resolver.ts"
import type { UnreadFailures } from "./zoom-identity-read.ts"
import { makeZoomMeetingIdentityBindings } from "./zoom-meeting-identity-bindings.ts"

const LINK = "https://zoom.us/j/95512345678"
/**
 * Without a link, two detections can be matched only by the window id.
 */
const CALL = { meetingLink: null, recallWindowId: "w1" }

const link = (url: string) => ({ result: "ok", url, clipboardHoldMs: 40 })
const topic = (text: string) => ({ result: "ok", topic: text })
/**
 * With "ok" as its result this is an answer that claims success but carries no link, which the
 * bindings must treat as a native error.
 */
const refusal = (result: string) => ({ result, url: null, topic: null, clipboardHoldMs: 0 })

const setUp = (links: ReadonlyArray<unknown>, topics: ReadonlyArray<unknown>, copyTakesMs = 0) => {
  const local = makeLocalSdk()
  const copy = answering(...links)
  const readMeetingTopic = answering(...topics)
  const copyInviteLink = async (...args: ReadonlyArray<unknown>) => {
    const answer = copy(...args)
    // Waits on the test's clock, so a slow copy uses up the read's budget without real delay.
    if (copyTakesMs > 0) await new Promise<void>((resolve) => local.scheduleTimeout(resolve, copyTakesMs))
    return answer
  }
  const loader = loaderOf({ "orvo_zoom_meeting_identity.node": { copyInviteLink, readMeetingTopic } })
  const { addon } = loadNativeZoomMeetingIdentityAddon("darwin", loader)
  const bindings = makeZoomMeetingIdentityBindings({ addon, zoomTarget: "us.zoom.xos" })
  const reports: Array<UnreadFailures> = []
  const resolver = makeMeetingIdentityResolver({ bindings, reportUnread: (failures) => reports.push(failures) })
  const identify = (meeting: Parameters<typeof resolver.discover>[0] = CALL) =>
    Effect.flatMap(resolver.discover(meeting), (discovery) =>
      Effect.map(resolver.topic(discovery), (read) => ({ zoomLink: discovery.zoomLink, ...read })),
    )
  const summaries = () =>
    local.logs.filter((line) => line.message === "Zoom meeting identity read").map((line) => line.annotations)
  return {
    ...local,
    bindings,
    copies: copy.calls,
    identify,
    reports,
    resolver,
    summaries,
    topicReads: readMeetingTopic.calls,
  }
}

// Each limit passed to the module is 500 ms below what is left: 5,000 gives 4,500 for the copy,
// and after a copy of 1,000 ms the remaining 4,000 gives 3,500 for the topic. The SDK's link names
// another meeting, which is logged as a disagreement, but Zoom's own link is the one returned,
// without its passcode.
test("reads the link, then the topic, and passes the rest of the time budget to the module", async () => {
  const world = setUp([link(`${LINK}?pwd=secret`)], [topic(" Pilot review ")], 1000)
  const identity = world.identify({ ...CALL, meetingLink: "https://zoom.us/j/95500000000" })
  expect(await world.resultOf(identity, 1000)).toEqual({ zoomLink: LINK, outcome: "ok", title: "Pilot review" })
  expect([...world.copies, ...world.topicReads]).toEqual([
    ["us.zoom.xos", 4500],
    ["us.zoom.xos", 3500],
  ])
  expect(world.summaries()).toMatchObject([{ totalMs: 1000, clipboardHoldMs: 40, disagreement: true, released: false }])
  expect(world.reports).toEqual([])
})

// The last column counts the copy calls. Where a second answer with a good link follows but one
// call is expected, a needless retry would read that link and fail the row. Nothing is reported,
// because the topic alone is evidence.
test.each([
  [[link("https://zoom.us/pricing")], "link_names_no_meeting", 1],
  [[link("https://meet.google.com/abc-defg-hij")], "link_not_zoom", 1],
  [[refusal("ok")], "native_error", 1],
  [[new Error("crashed")], "native_error", 1],
  [[refusal("menu-item-unavailable"), link(LINK)], "menu_item_unavailable", 1],
  [[refusal("clipboard-unchanged"), link(LINK)], "clipboard_unchanged", 1],
  [[refusal("menu-search-incomplete"), link(LINK)], null, 2],
  [[refusal("busy")], "call_in_flight", 2],
])("the copy's answers %j end in %s, and the topic is read all the same", async (links, linkFailure, attempts) => {
  const { copies, identify, reports, resultOf, summaries } = setUp(links, [topic("Pilot review")])
  expect(await resultOf(identify(), 200)).toMatchObject({ zoomLink: linkFailure ? null : LINK, outcome: "ok" })
  expect([summaries(), copies.length, reports]).toMatchObject([[{ linkFailure }], attempts, []])
})

// The last column is how far the clock may run before the result must be there. A hidden topic is
// retried for a while: after a copy of 1,000 ms the retries give up by 4,200 ms, but after 2,500
// ms the budget ends first, at 5,000 ms, and the outcome is a timeout.
test.each([
  [topic(" "), 0, "absent", null, 0],
  [refusal("accessibility-not-trusted"), 0, "denied", "accessibility_denied", 0],
  [refusal("deadline-exhausted"), 0, "timeout", "deadline_exhausted", 0],
  [refusal("native-error"), 0, "error", "native_error", 0],
  [refusal("topic-not-visible"), 1000, "absent", "topic_not_visible", 4200],
  [refusal("topic-not-visible"), 2500, "timeout", "timeout", 5000],
  [HANGS, 0, "timeout", "timeout", 5000],
])(
  "the topic's answer %j after a copy of %i ms is %s",
  async (answer, copyTakesMs, outcome, topicFailure, withinMs) => {
    const { identify, reports, resultOf } = setUp([refusal("link-not-visible")], [answer], copyTakesMs)
    expect(await resultOf(identify(), withinMs)).toEqual({ zoomLink: null, outcome, title: null })
    expect(reports).toEqual([{ linkFailure: "link_not_visible", topicFailure }])
  },
)

test("a topic that appears late is still read", async () => {
  // The fifteenth answer has to arrive within 2,800 ms, so the 14 waits before it may average 200
  // ms at most.
  const hidden = Array.from({ length: 14 }, () => refusal("topic-not-visible"))
  const { identify, resultOf } = setUp([link(LINK)], [...hidden, topic("Pilot review")])
  expect(await resultOf(identify(), 2800)).toMatchObject({ title: "Pilot review" })
})

test("a link copy that takes the whole time budget leaves the topic unread", async () => {
  const { bindings, identify, now, reports, resultOf, topicReads } = setUp([HANGS], [topic("Pilot review")])
  expect(await resultOf(identify(), 5000)).toEqual({ zoomLink: null, outcome: "timeout", title: null })
  expect([reports, topicReads]).toEqual([[{ linkFailure: "timeout", topicFailure: "timeout" }], []])
  // The deadline is a minute away, yet the copy ends after 5 s, so the bindings have a limit of
  // their own.
  expect(await resultOf(bindings.copyInviteLink(now() + 60_000), 5000)).toMatchObject({
    message: "Zoom invite link copy timed out after 5s",
  })
})

// The second detection matches by window id and adds its link to the held identity. Only through
// that link can the third one match, since its window is "w2".
test("later detections of the meeting join its read, which outlives the caller that began it", async () => {
  const { begin, copies, identify, resultOf } = setUp([link(LINK)], [topic("Pilot review")], 1000)
  begin(identify()).interrupt()
  expect(await resultOf(identify({ ...CALL, meetingLink: LINK }), 1000)).toMatchObject({ zoomLink: LINK })
  expect(await resultOf(identify({ meetingLink: LINK, recallWindowId: "w2" }))).toMatchObject({ outcome: "ok" })
  expect(copies).toHaveLength(1)
})

// The second meeting replaces the first one's read, and `release` then stops the second. Callers
// see a "timeout" topic in both cases, while the log says "released". The second keeps the link
// that it had already read.
test("another meeting or a release ends the waits at once and reports nothing", async () => {
  const { advance, begin, identify, reports, resolver, summaries } = setUp([HANGS, link(LINK)], [HANGS])
  const first = begin(identify())
  const second = begin(identify({ ...CALL, recallWindowId: "w2" }))
  await advance(0)
  expect([first.result, second.result]).toEqual([{ zoomLink: null, outcome: "timeout", title: null }, "pending"])
  resolver.release()
  await advance(0)
  expect(second.result).toEqual({ zoomLink: LINK, outcome: "timeout", title: null })
  expect(summaries()).toMatchObject([
    { released: true, linkFailure: "released", topicFailure: "released" },
    { released: true, linkFailure: null, topicFailure: "released" },
  ])
  expect(reports).toEqual([])
})

describe("a manual start", () => {
  const nothing = refusal("zoom-not-running")

  // The first read and the manual one both learn nothing, but they share one token, so the second
  // failure isn't reported again. The third read gets the link.
  test("reads again after a read that learned nothing, and reports the call only once", async () => {
    const { identify, reports, resolver, resultOf } = setUp([nothing, nothing, link(LINK)], [nothing])
    await resultOf(identify())
    expect(await resultOf(resolver.rediscoverIfUnyielded(CALL))).toMatchObject({ yieldedEvidence: false })
    expect(await resultOf(resolver.rediscoverIfUnyielded(CALL))).toMatchObject({
      zoomLink: LINK,
      yieldedEvidence: true,
    })
    expect(reports).toHaveLength(1)
  })

  // A pending topic may still identify the meeting, so it prevents a new read just as a found link
  // or topic does.
  test.each([
    ["the link was read", link(LINK), nothing],
    ["the topic was read", nothing, topic("Pilot review")],
    ["the topic is pending", nothing, HANGS],
  ])("doesn't read again when %s", async (_, linkAnswer, topicAnswer) => {
    const { copies, identify, resolver, resultOf } = setUp([linkAnswer], [topicAnswer])
    await resultOf(identify())
    expect(await resultOf(resolver.rediscoverIfUnyielded(CALL))).not.toBe("pending")
    expect(copies).toHaveLength(1)
  })
})

test("without the module there is no wait", () => {
  const resolver = makeUnsupportedMeetingIdentityResolver()
  // `runSync` throws if the effect has to wait, so this line itself proves that there is no wait.
  const discovery = Effect.runSync(resolver.discover(CALL))
  expect([discovery.zoomLink, resolver.settledTopic(discovery)]).toEqual([
    null,
    { outcome: "unavailable", title: null },
  ])
})
