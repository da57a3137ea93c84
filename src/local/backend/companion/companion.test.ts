/*
 * Tests the assistant through the web API while lines are added directly to the backend's world.
 * They follow a call from the detection of single moments, through suggestions, agenda and on-call
 * actions, to the summary after its end. Most use onCall, which connects a client and begins a
 * recording of Mara's with all delays set to zero. The last test repeats requests as a colleague,
 * who must be refused.
 */
import { Effect, Stream } from "effect"
import { describe, expect, test, vi } from "vitest"
import { formatMessagedAbout } from "#web/api/assistance/companion.ts"
import { connectWeb, listen, refusalOf, run } from "../web-client.fixture.ts"
import { IDRIS, MARA } from "../world.ts"
import { beginCall } from "./companion.fixture.ts"
import { momentIn } from "./reading/moments.ts"

const ADA = "Ada Vessim"
/**
 * Each of these two lines is a single sentence, so the quote of its detection equals the whole
 * line.
 */
const QUESTION = "Where is the data kept?"
const OBJECTION = "The price is too high for us."

/**
 * The `assistance` returned here is the stored object itself, so it shows later detections and
 * summaries without being fetched again. `params` holds the call's ID under two names, so that one
 * object fits the different routes.
 */
const onCall = async (options?: Parameters<typeof beginCall>[1]) => {
  const web = await connectWeb()
  const begun = beginCall(web.world, options)
  const { call, thread } = begun
  return {
    ...web,
    ...begun,
    assistance: web.world.companion.of(call.id),
    params: { id: call.id, sessionId: call.id },
    payload: { botSessionId: call.id, threadId: thread.id },
  }
}

// The quote leaves out small talk before the moment, such as "Good.", but keeps the sentence that
// follows a worry. A doubt followed by a question counts as an objection. The last three lines
// only resemble a moment: a worry that is negated, a check of the sound, and a "Right?" that asks
// nothing.
test.each([
  ["Good. Where is the data kept?", "question", QUESTION],
  ["Fine. My worry is the drivers. They hate apps.", "objection", "My worry is the drivers. They hate apps."],
  ["I’m not sure. Can it be cheaper?", "objection", "I’m not sure. Can it be cheaper?"],
  ["Don't worry about the date.", undefined, undefined],
  ["Can you all hear me now?", undefined, undefined],
  ["That was March, right. Right?", undefined, undefined],
])("a buyer's %j is detected as %s", (text, category, quote) => {
  const moment = momentIn({ speaker: ADA, isBuyer: true, text, seconds: 0 })
  // For a line without a moment, both values are undefined, which matches the last three cases.
  expect([moment?.category, moment?.quote]).toEqual([category, quote])
})

describe("suggestions", () => {
  test("a buyer's question causes a detection, a thread message and a suggestion, which are replayed", async () => {
    const { api, params, say, setFlag, thread } = await onCall()
    // Without this flag, the suggestion would be published but no message would be added to the
    // thread.
    setFlag("on_call_actions_enabled", true)
    // The subscription starts before the line is spoken, so these frames are the live ones.
    const read = await listen(api.whisper.subscribeWhisperEvents({ params }))
    say(ADA, QUESTION)

    const frames = await read(2)
    expect(frames).toMatchObject([
      { type: "detection", data: { category: "question", quote: QUESTION, speaker: ADA, topic: "Security" } },
      { type: "suggestion", data: { type: "question_answer", content: thread.messages[0]!.content } },
    ])
    expect(thread.messages[0]!.actions).toMatchObject([{ type: "live_call_suggestion", quotedContext: QUESTION }])
    // A second subscription gets its frames from the replay, which lists detections before
    // suggestions. With one of each, that is also the order in which they were published.
    expect(await (await listen(api.whisper.subscribeWhisperEvents({ params })))(2)).toEqual(frames)
  })

  test("without on-call actions, a suggestion adds no message to the thread", async () => {
    const { api, params, say, thread } = await onCall()
    const read = await listen(api.whisper.subscribeWhisperEvents({ params }))
    say(ADA, QUESTION)
    // Waiting for the suggestion makes the next check meaningful: a message would have been stored
    // before this frame was published.
    expect(await read(2)).toMatchObject([{ type: "detection" }, { type: "suggestion" }])
    expect(thread.messages).toEqual([])
  })

  test("the seller's lines, partial lines, corrections and repetitions cause none", async () => {
    const { assistance, say } = await onCall()
    say(MARA.name, "What would you like to see?")
    // A speaker with the ID "host" counts as the seller too, just like Mara under her own name.
    say("host", "Would a longer contract be an option?")
    say(ADA, "Can you do anything about", { isFinal: false })
    say(ADA, QUESTION, { utteranceId: "asked" })
    // The repeated ID changes the text of the existing line. The quote is new, but the turn
    // already has a detection, so only the comparison of turns stops this one.
    say(ADA, "Where is our data kept?", { utteranceId: "asked" })
    // This is the opposite case: a new line with its own turn, stopped because its quote was
    // detected before.
    say(ADA, QUESTION)
    // No waiting is needed, because only the suggestion is delayed, not the detection.
    expect([...assistance.detections.values()].map(({ quote }) => quote)).toEqual([QUESTION])
  })

  test("a preference turns one category off, and ending the session turns off all", async () => {
    const { api, assistance, params, payload, say } = await onCall()
    await run(api.whisper.startWhisperSession({ payload: { ...payload, meetingLink: "" } }))
    await run(api.whisper.setLiveCallSuggestionSwitches({ payload: { proactiveQuestionsEnabled: false } }))
    say(ADA, QUESTION)
    say(ADA, OBJECTION)
    expect(await run(api.whisper.endWhisperSession({ params }))).toMatchObject({ status: "ended" })
    say(ADA, "My worry is the drivers.")
    // The preference stops the question, and the ended session stops the last line, which would
    // otherwise be a second objection.
    expect([...assistance.detections.values()].map(({ quote }) => quote)).toEqual([OBJECTION])
  })
})

test("the first minute of the simulated call contains a question, an objection and a covered topic", async () => {
  const { assistance, playSimulatedCall, thread, world } = await onCall({ isPilotReview: true })
  // These are functions because the agenda changes as the call is played, and each check needs its
  // current state.
  const agenda = () => world.agendas.ofThread(thread.id)!
  const covered = () => agenda().topics.flatMap((topic) => (topic.covered ? topic.text : []))
  const focus = () => agenda().topics.find(({ id }) => id === agenda().focusTopicId)?.text
  // A recording misses the first words of the call.
  playSimulatedCall(8000, 45_000)
  expect([...assistance.detections.values()].map(({ category }) => category)).toEqual(["question", "objection"])
  expect(covered()).toEqual(["Pilot results", "Security"])
  expect(focus()).toBe("Rollout to the depots")

  // A step that ends at exactly 45 seconds was excluded from the first period and is included in
  // this one, so no line is lost or played twice.
  playSimulatedCall(45_000)
  // The topics are in the order of the agenda, which needn't be the order in which they were
  // covered.
  expect(covered()).toEqual(["Pilot results", "Security", "Rollout to the depots", "An offer for all depots"])
  // Only topics that aren't covered yet can get the focus.
  expect(focus()).toBe("A reference visit")
})

describe("on-call actions", () => {
  test("are answered from the transcript, with a card in the thread", async () => {
    const { api, payload, say, thread } = await onCall()
    // The asterisks would turn into emphasis in Markdown, so the summary must escape them. A # in
    // the middle of a line and an underscore within a word have no such effect, and stay as they
    // are.
    say(ADA, "We run fourteen depots in the *north*, from #3 to dock_b.")
    say(ADA, OBJECTION)

    const { card, summary } = await run(api.onCallActions.onCallActionCatchUp({ payload }))
    expect(summary).toContain(String.raw`fourteen depots in the \*north\*, from #3 to dock_b`)
    expect(summary).toContain(`“${OBJECTION}” (not answered yet)`)
    expect(thread.messages.find(({ id }) => id === card!.messageId)).toMatchObject({
      content: summary,
      actions: [{ type: "meeting_companion_card", cardId: card!.id, cardKind: "catch_up", drillDownEnabled: false }],
    })
    // The seller has said nothing since the objection, so the advice is about that line and quotes
    // it as its source.
    expect(await run(api.onCallActions.onCallActionWhatNext({ payload }))).toMatchObject({
      card: {
        kind: "next_move",
        sourceLine: `${ADA}: "${OBJECTION}"`,
        content: expect.stringContaining("lower price"),
      },
    })
  })

  // Each time cuts the script off after a different line. Only lines that end before it are
  // played, so the case depends on who spoke last and what was said. Infinity plays the whole
  // call.
  test.each([
    ["the buyer reports a result", 13_000, "worth to you"],
    ["the seller has just asked", 18_000, "Wait for Ada's answer"],
    ["the seller has answered an objection", 38_500, "Check that your answer has settled it"],
    ["the buyer offers a trial", 43_000, "when could they start?"],
    ["both sides have promised something", Infinity, "Ada: “I'll book the security review for next week.”"],
  ])("the next move fits the simulated call when %s", async (_, untilMs, advice) => {
    const { api, payload, playSimulatedCall } = await onCall()
    playSimulatedCall(0, untilMs)
    expect((await run(api.onCallActions.onCallActionWhatNext({ payload }))).suggestion).toContain(advice)
  })

  test("a catch-up is in chronological order, and contains the last promise of each side", async () => {
    const { api, payload, playSimulatedCall } = await onCall()
    playSimulatedCall()
    const { summary } = await run(api.onCallActions.onCallActionCatchUp({ payload }))
    // The order of the parts in the pattern checks the chronology. The s flag lets the dots match
    // line breaks, since the parts may be on different lines.
    expect(summary).toMatch(/from March on.*price is too high.*an offer for fourteen depots.*book the security review/s)
  })

  test("give a reason instead of a card while nobody, or only the seller, has spoken", async () => {
    const { api, payload, say, thread } = await onCall()
    const { onCallActionCatchUp: catchUp, onCallActionWhatNext: whatNext } = api.onCallActions
    // Both requests are made before anybody has spoken. The elements of the array are awaited in
    // turn, so the reasons are in the order of the requests.
    const reasons = [await run(catchUp({ payload })), await run(whatNext({ payload }))].map(({ reason }) => reason)
    say(MARA.name, "Let's wait for the others.")
    reasons.push((await run(whatNext({ payload }))).reason)
    // The third reason differs because there is a transcript by then, but no line of the buyer's
    // to respond to.
    expect(reasons).toEqual(["no_transcript", "no_transcript", "no_prospect_question"])
    expect(thread.messages).toEqual([])
  })

  test("a question about a line is stored before its answer, whose card offers more detail", async () => {
    const { api, call, payload, say, thread } = await onCall()
    const ask = (text: string, ts: string) =>
      api.onCallActions.onCallActionAskAgent({
        payload: { ...payload, anchor: { speakerId: ADA, speakerName: ADA, ts, text } },
      })
    say(ADA, "Our budget is set in January.")
    say(ADA, "It costs more than we thought.")
    // The anchor must match a line of the transcript, and this text was never spoken.
    expect(await refusalOf(ask("Never said.", ""))).toBe("AnchorNotFound")

    // The timestamp is taken from the stored line, the second of the two, so that the anchor
    // matches it.
    const { card } = await run(ask("It costs more than we thought.", call.transcript[1]!.timestamp))
    const drillInto = (cardId: string) => api.onCallActions.onCallActionDrillDown({ payload: { ...payload, cardId } })
    const events = await run(Effect.flatMap(drillInto(card!.id), Stream.runCollect))
    // The answer arrives in pieces. Joined without a separator, they must equal the content of the
    // event that completes the answer.
    const text = events.flatMap((event) => (event._tag === "token" ? event.content : [])).join("")
    expect(text).toContain("Our budget is set in January.")
    // The completed event is the last but one, because one more event closes the stream.
    expect(events.at(-2)).toMatchObject({ _tag: "drill_down_completed", content: text })
    // The comparison is exact, so it also proves that the refused question left no message behind.
    expect(thread.messages.map(({ content }) => content)).toEqual([
      formatMessagedAbout(ADA, "It costs more than we thought."),
      card!.content,
      text,
    ])
    expect(await refusalOf(drillInto("another"))).toBe("CardNotDrillable")
  })
})

describe("after the call", () => {
  test("the summary goes from pending to ready, and the thread gets it with the transcript", async () => {
    const { api, call, params, playSimulatedCall, thread, world } = await onCall({ isPilotReview: true })
    // The subscription must exist before the call ends, or the pending status could be missed.
    const read = await listen(api.postCallProcessing.streamSummaryStatus({ params }))
    playSimulatedCall()
    world.calls.end(call)

    // Nine is more than the stream should deliver. Because toMatchObject also compares the length
    // of arrays, a fourth event would fail the test.
    expect(await read(9)).toMatchObject([
      { data: { status: "pending" } },
      { data: { status: "ready" } },
      { type: "done" },
    ])
    const [transcript, summary] = [
      world.library.ofCall(call.id, "transcript")!,
      world.library.ofCall(call.id, "summary")!,
    ]
    expect(await run(api.postCallProcessing.getSummary({ params }))).toEqual({ status: "ready", content: summary.text })
    expect(summary.text).toContain("**Mara:** I'll come back with an offer for fourteen depots by Thursday.")
    // This line needs the agenda, which is why the test uses the thread of the pilot review.
    expect(summary.text).toContain("A reference visit: not covered")
    expect(transcript.text).toMatch(/^\[Mara Whitlock\] \[00:00:02\]: Thanks for making the time/)
    // One message carries both documents, the transcript first.
    expect(thread.messages.at(-1)!.artifactIds).toEqual([transcript.id, summary.id])
    // Only a failed summary can be retried, and this one is ready.
    expect(await refusalOf(api.postCallProcessing.retrySummary({ params }))).toBe("SummaryNotFailed")
  })

  test.each([
    ["a silent call", "meeting", ""],
    ["a practice call", "practice", QUESTION],
  ] as const)("%s leaves nothing", async (_, kind, words) => {
    const { api, assistance, call, params, say, thread, world } = await onCall({ kind })
    // In the silent call the text is empty, which must not count as speech. The practice call gets
    // a question that would be detected in a meeting.
    say(ADA, words)
    world.calls.end(call)
    expect(await refusalOf(api.postCallProcessing.getSummary({ params }))).toBe("SummaryNotFound")
    expect([assistance.detections.size, thread.messages, world.library.inThread(thread.id)]).toEqual([0, [], []])
  })
})

test("a colleague can't access anything of another user's call", async () => {
  const { assistance, call, clientOf, params, payload, say, world } = await onCall()
  say(ADA, QUESTION)
  world.calls.end(call)
  // The summary is produced after the call has ended, so the test has to wait for it. Once it
  // exists, the refusals below can't be explained by missing data.
  await vi.waitUntil(() => assistance.summary?.status === "ready")
  const { onCallActions, postCallProcessing, whisper } = clientOf(IDRIS.id)
  const suggestionId = [...assistance.suggestions.keys()][0]!
  const rating = { entityId: suggestionId, entityType: "suggestion", score: "thumbs_up" } as const

  // The colleague gets errors that say "not found", so they don't reveal that the call exists. For
  // the summary, it is the same error as for a call that has none.
  expect([
    await refusalOf(whisper.subscribeWhisperEvents({ params })),
    await refusalOf(whisper.dismissWhisperSuggestion({ params: { ...params, suggestionId } })),
    await refusalOf(whisper.submitWhisperFeedback({ params, payload: rating })),
    await refusalOf(postCallProcessing.streamSummaryStatus({ params })),
    await refusalOf(postCallProcessing.getSummary({ params })),
    await refusalOf(onCallActions.onCallActionCatchUp({ payload })),
  ]).toEqual([...Array.from({ length: 4 }, () => "SessionNotFound"), "SummaryNotFound", "CallSessionNotFound"])
})
