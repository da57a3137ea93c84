/*
 * Answers the requests that a user makes during a call: a catch-up, a suggestion for what to do
 * next, an answer about one line, and a longer explanation of an earlier card. The first three go
 * through `prepare`, which loads the call and hands back `deliver` to meter the answer and, if the
 * request names a thread, store it as a card. The explanation instead starts from a stored card
 * and is streamed token by token. Cards live in `world.companion.cards`, so one can be explained
 * only after it has been posted there.
 */
import { randomUUID } from "node:crypto"
import { Effect, Stream } from "effect"
import type { CompanionCardKind } from "#web/api/actions/action-records.ts"
import { formatMessagedAbout } from "#web/api/assistance/companion.ts"
import {
  AnchorNotFound,
  CallSessionNotFound,
  CardNotDrillable,
  TurnNotCompleted,
} from "#web/api/assistance/on-call-action-errors.ts"
import type { OnCallActionReason, OnCallActionRequest, UsageReport } from "#web/api/assistance/on-call-action.ts"
import { OnCallActionsGroup } from "#web/api/assistance/on-call-actions-group.ts"
import type { UsageOperation } from "#web/api/usage/usage.ts"
import type { Call } from "../calls/call.ts"
import { findOwn } from "../ownership.ts"
import { serve } from "../serving.ts"
import { withSseCode } from "../sse-code.ts"
import { ownThread } from "../threads/own-threads.ts"
import type { Thread } from "../threads/thread-store.ts"
import type { World } from "../world.ts"
import type { Card } from "./companion-store.ts"
import { catchUpText, drillDownText, lineAnswerText, nextMove, transcriptText } from "./reading/call-texts.ts"
import { type SpokenLine, spokenLines, toSpokenLine } from "./reading/spoken-lines.ts"

const NOTICES = {
  no_transcript: "I haven't heard anything on this call yet. Try again once the conversation has started.",
  no_prospect_question: "The other side hasn't said anything yet, so there is nothing to respond to.",
} satisfies Partial<Record<OnCallActionReason, string>>

/**
 * Notices report zero tokens and are never passed to `meter`, so they leave no usage record.
 */
const NO_USAGE: UsageReport = { model: "none", promptTokens: 0, completionTokens: 0, totalTokens: 0 }

/**
 * Has the same `text` and `usage` fields as the result of `deliver`, so a handler can rename
 * `text` without knowing which of the two it received.
 */
const notice = (reason: keyof typeof NOTICES) => ({ text: NOTICES[reason], usage: NO_USAGE, reason })

interface Answer {
  readonly kind: CompanionCardKind
  readonly content: string
  /**
   * Null for a catch-up, which is about the whole call. Without a line, a card can't be drilled
   * down.
   */
  readonly line: SpokenLine | null
}

/**
 * Kinds that aren't listed, here `turn_ask` and `drill_down`, are metered as
 * `agent_action_ask_agent`.
 */
const OPERATIONS: Partial<Record<CompanionCardKind, UsageOperation>> = {
  catch_up: "agent_action_catch_up",
  next_move: "agent_action_what_next",
}

const meter = (world: World, call: Call, { content: reply, kind }: Answer): UsageReport => {
  // The whole transcript counts as the prompt, even if the answer is about a single line, so the
  // same question costs more later in the call.
  const prompt = transcriptText(spokenLines(world, call))
  const turn = { userId: call.ownerId, operation: OPERATIONS[kind] ?? "agent_action_ask_agent", prompt, reply }
  const { completionTokens, model, promptTokens } = world.usage.record(turn)
  return { model, promptTokens, completionTokens, totalTokens: promptTokens + completionTokens }
}

const isDrillable = (kind: CompanionCardKind) => kind === "next_move" || kind === "turn_ask"

const postCard = (world: World, call: Call, thread: Thread, { content, kind, line }: Answer): Card => {
  // The id is made before the message, because the message's action must name the card, while the
  // card in turn needs the id of the message.
  const id = randomUUID()
  const sourceLine = line && `${line.speaker}: "${line.text}"`
  const action = { cardId: id, cardKind: kind, sourceLine, sourceTurnKey: null, attemptId: randomUUID() }
  const { id: messageId } = world.threads.addMessage(thread, {
    role: "assistant",
    content,
    actions: [{ type: "meeting_companion_card", ...action, drillDownEnabled: isDrillable(kind) }],
  })
  const lane = kind === "drill_down" ? "full" : "fast"
  const card: Card = { id, threadId: thread.id, messageId, kind, lane, content, sourceLine, line, callId: call.id }
  world.companion.cards.push(card)
  return card
}

export const onCallHandlers = serve(OnCallActionsGroup, ({ world }) => {
  // Both are taken once and shared by all requests. `postCard` pushes to the same array that the
  // drill-down searches, so the array must be changed in place: if it were replaced, new cards
  // wouldn't be found here.
  const { cards, switches } = world.companion
  // What `world.after` returns becomes the cleanup that Effect runs if the request is interrupted
  // during the wait.
  const pause = (ms: number) =>
    Effect.callback<void>((resume) => Effect.sync(world.after(ms, () => resume(Effect.void))))
  const ownCall = (id: string) =>
    findOwn(world.calls.all(), id, new CallSessionNotFound({ message: "There is no such call." }))

  // An unknown call fails before the pause, an unknown thread after it. The lines and the agenda
  // are read last, so they include whatever was said during the wait.
  const prepare = Effect.fnUntraced(function* ({ botSessionId, threadId }: OnCallActionRequest) {
    const call = yield* ownCall(botSessionId)
    yield* pause(switches.actionMs)
    const thread = threadId === undefined ? null : yield* ownThread(world, threadId)
    return {
      call,
      thread,
      lines: spokenLines(world, call),
      agenda: world.agendas.ofThread(call.threadId),
      /** Returns the answer. It is also stored as a card if the request names a thread. */
      deliver: (answer: Answer) => ({
        text: answer.content,
        usage: meter(world, call, answer),
        ...(thread && { card: postCard(world, call, thread, answer) }),
      }),
    }
  })

  return {
    onCallActionCatchUp: Effect.fnUntraced(function* ({ payload }) {
      const { agenda, deliver, lines } = yield* prepare(payload)
      // A null line is enough for the drill-down to refuse this card later.
      const { text, ...rest } =
        lines.length === 0
          ? notice("no_transcript")
          : deliver({ kind: "catch_up", content: catchUpText(lines, agenda), line: null })
      return { summary: text, ...rest }
    }),

    onCallActionWhatNext: Effect.fnUntraced(function* ({ payload }) {
      const { agenda, deliver, lines } = yield* prepare(payload)
      // Null if no buyer has spoken, which includes an empty transcript. The number of lines then
      // decides which notice fits.
      const move = nextMove(lines, agenda)
      const { text, ...rest } = move
        ? deliver({ kind: "next_move", content: move.text, line: move.line })
        : notice(lines.length === 0 ? "no_transcript" : "no_prospect_question")
      return { suggestion: text, ...rest }
    }),

    onCallActionAskAgent: Effect.fnUntraced(function* ({ payload }) {
      const { call, deliver, lines, thread } = yield* prepare(payload)
      const { speakerId, speakerName, text: words, ts } = payload.anchor
      const eventId = randomUUID()
      // Only this speaker's segments count, so a line isn't taken for finished because somebody
      // else has spoken since. If the speaker said the same words twice, the later segment is
      // used.
      const own = call.transcript.filter(({ participantId }) => participantId === speakerId)
      // If the line has been corrected since it was shown, it is found by its time.
      const segment = own.findLast(({ text }) => text === words) ?? own.findLast(({ timestamp }) => timestamp === ts)
      // With no finished line at all, a missing anchor is answered with a notice. Once there are
      // lines, it is an error.
      if (!segment && lines.length === 0) {
        const { text, ...rest } = notice("no_transcript")
        return { answer: text, eventId, ...rest }
      }
      if (!segment) return yield* new AnchorNotFound({ message: "That line isn't in the transcript." })
      // Screens show a line as finished once the speaker has begun the next one, so an earlier partial line is
      // accepted.
      const isStillSpoken = segment.type === "partial" && segment === own.at(-1)
      if (isStillSpoken) return yield* new TurnNotCompleted({ message: "That line isn't finished yet." })

      // Comes after all the checks, so that a refused request leaves no question in the thread,
      // and before `deliver`, so that the question stands above its answer. It quotes the words as
      // the user saw them, whereas the answer uses the segment's current text.
      if (thread) world.threads.addMessage(thread, { role: "user", content: formatMessagedAbout(speakerName, words) })
      const line = toSpokenLine(world, call, segment)
      const { text, ...rest } = deliver({ kind: "turn_ask", content: lineAnswerText(line), line })
      return { answer: text, eventId, ...rest }
    }),

    onCallActionDrillDown: Effect.fnUntraced(function* ({ payload }) {
      // The SSE code is set only if the thread lookup fails; the error itself still goes on to the
      // caller.
      const thread = yield* Effect.tapError(ownThread(world, payload.threadId), () => withSseCode("not_found"))
      // The card must belong to the named thread as well as have the right id, so a card can't be
      // reached through another thread.
      const source = cards.find(({ id, threadId }) => id === payload.cardId && threadId === thread.id)
      if (!source?.line || !isDrillable(source.kind)) {
        return yield* new CardNotDrillable({ message: "There is no more to say about this card." })
      }
      const { callId, line } = source
      const call = yield* ownCall(callId)
      const content = drillDownText(line, spokenLines(world, call))
      // Each token keeps the whitespace before it, so joined tokens give back the text with its
      // line breaks: "Ask Anna" becomes "Ask" and " Anna". The pause comes before each token, so
      // 50 tokens take 50 times `tokenMs`.
      const tokens = Stream.fromIterable(content.match(/\s*\S+/g) ?? [], { chunkSize: 1 }).pipe(
        Stream.mapEffect((token) => Effect.as(pause(switches.tokenMs), { _tag: "token", content: token } as const)),
      )
      // Stored only at the end, so that a cancelled answer leaves nothing in the thread.
      const ending = Stream.suspend(() => {
        const answer = { kind: "drill_down", content, line } as const
        // The new card has the kind `drill_down`, which isn't drillable, so an explanation can't
        // be explained further.
        const [card, usage] = [postCard(world, call, thread, answer), meter(world, call, answer)]
        return Stream.make({ _tag: "drill_down_completed", content, usage, card } as const, { _tag: "$done" } as const)
      })
      return Stream.succeed({ _tag: "generation_started" } as const).pipe(Stream.concat(tokens), Stream.concat(ending))
    }),
  }
})
