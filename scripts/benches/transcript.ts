import { Effect, Logger } from "effect"
import type { TranscriptChunk } from "#contract/capture/transcript.ts"
import { makeBackendTranscriptRelay } from "#desktop/capture/relay/backend-transcript-relay.ts"
import { makeTranscriptShaper } from "#desktop/capture/sdk/utterances/transcript-shaper.ts"
import type { RunFork } from "#desktop/common/run-fork.ts"
import { median } from "./support/median.ts"

const UTTERANCES = 4000
const ROUNDS = 9
const WORDS = "our security team has questions about where the data is kept and who can read it".split(" ")

/** Two people take turns; each line comes as three growing guesses and then as its final text. */
const EVENTS = Array.from({ length: UTTERANCES }, (_, line) =>
  [4, 8, 12, WORDS.length].map((count) => {
    const words = WORDS.slice(0, count).map((text, place) => ({
      text,
      start_timestamp: { relative: line * 6 + place * 0.3 },
      end_timestamp: { relative: line * 6 + (place + 1) * 0.3 },
    }))
    const participant = { id: line % 2, name: line % 2 === 0 ? "Mara Whitlock" : "Ada Vessim" }
    const isFinal = count === WORDS.length
    const event = isFinal ? "transcript.data" : "transcript.partial_data"
    return { isFinal, payload: { event, data: { data: { words, participant } } } }
  }),
).flat()

const runFork: RunFork = (task) => Effect.runFork(Effect.provideService(task, Logger.CurrentLoggers, new Set()))

const shapeAll = (): ReadonlyArray<TranscriptChunk> => {
  const shaper = makeTranscriptShaper({ now: Date.now })
  shaper.noteRecordingStarted()
  return EVENTS.map(({ isFinal, payload }) => shaper.shape(payload, isFinal))
}

/** Without the network: `post` either answers at once, or never, which keeps the queue at its bound. */
const relayAll = (chunks: ReadonlyArray<TranscriptChunk>, post: Effect.Effect<object>): void => {
  const relay = makeBackendTranscriptRelay({
    apiClient: {
      postTranscript: () => post,
      getDesktopSession: () => Effect.succeed({ status: "active" }),
      reportClientDiagnostic: () => Effect.succeed({ ok: true }),
    },
    runFork,
    log: () => {},
  })
  relay.deliverTo("session")
  for (const chunk of chunks) relay.send(chunk)
  relay.close()
  const { finalsDelivered, finalsLost } = relay.stats()
  // Else some of the work would have been left for after the measurement.
  const accountedFor = post === Effect.never ? finalsLost : finalsDelivered
  if (accountedFor !== UTTERANCES)
    throw new Error(`The relay accounted for ${accountedFor} of ${UTTERANCES} utterances`)
}

/** The median, in microseconds for each event. */
const costOf = async (work: () => unknown): Promise<number> => {
  const times: Array<number> = []
  for (let round = 0; round < ROUNDS; round++) {
    await new Promise((resolve) => setImmediate(resolve))
    const start = performance.now()
    work()
    times.push(performance.now() - start)
  }
  return (median(times) * 1000) / EVENTS.length
}

/** What a transcript event costs the main process, against the least that any app pays for it: parsing its JSON. */
export const benchTranscript = async (): Promise<void> => {
  const texts = EVENTS.map(({ payload }) => JSON.stringify(payload))
  const chunks = shapeAll()
  const parsing = await costOf(() => texts.map((text): unknown => JSON.parse(text)))
  const costs = {
    "Utterance shaping": await costOf(shapeAll),
    "Transcript relay": await costOf(() => relayAll(chunks, Effect.succeed({}))),
    "Transcript relay with a full queue": await costOf(() => relayAll(chunks, Effect.never)),
  }
  for (const [name, cost] of Object.entries(costs)) {
    console.log(
      `${name}: ${(cost / parsing).toFixed(2)} times parsing the event's JSON (${cost.toFixed(1)} µs an event)`,
    )
  }
  console.log(`  medians of ${ROUNDS} rounds of ${EVENTS.length} events; parsing one takes ${parsing.toFixed(1)} µs`)
}
