import { Effect, Stream } from "effect"
import type { AtomRegistry } from "effect/reactivity"
import type { AgentStreamEvent, MetadataEvent } from "#web/api/agent/agent-stream-event.ts"
import { reportUnexpectedApiFailure } from "#web/api/client/unexpected-failure.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import type { Modality } from "#web/api/common/modality.ts"
import { MAX_MESSAGE_LENGTH } from "#web/api/threads/message-length.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { latestMessagesQuery } from "#web/threads/use-thread.ts"
import {
  type AgentDisplayState,
  EMPTY_LISTS,
  INITIAL_DISPLAY_STATE,
  listChanges,
  makeAgentDisplay,
  type RunLists,
  type TurnWork,
} from "./agent-display.ts"
import {
  EXPECTED_REFUSALS,
  type GenerationStream,
  isGenerationActive,
  LIVENESS_TIMEOUT_MS,
  readStoredMessages,
  SEND_PATH,
  sendAgentMessage,
  subscribeThreadGeneration,
  subscribeToReplyOf,
  type UserTurn,
} from "./agent-requests.ts"
import { makeCancelRequests } from "./cancel-requests.ts"
import { type DeliveryEvent, makeMessageDelivery } from "./message-delivery.ts"
import { newestReplyOf } from "./pending-messages.ts"
import { newRepliesIn, type SentMessage } from "./stored-turn.ts"
import { startStreamRun, type StreamRun } from "./stream-run.ts"
import {
  CUT_OFF,
  lossOf,
  STALLED,
  type StreamLoss,
  tooLong,
  type TurnFailure,
  UNREACHABLE_MESSAGE,
} from "./turn-failures.ts"
import { makeTurnRecovery } from "./turn-recovery.ts"
import { IDLE, nextOwnership, ownerOf, type OwnershipEvent, type TurnOwner } from "./turn-ownership.ts"

export const IDLE_POLL_MS = 20_000
/** A generation that the backend starts by itself may not be registered yet when the page first asks. */
export const RECHECK_DELAYS_MS: ReadonlyArray<number> = [1500]

export interface TurnOwnerOptions {
  readonly workspaceId?: string | null | undefined
  /** The stored messages. They tell a message that is sent now from an earlier one with the same text. */
  readonly messages?: ReadonlyArray<DisplayMessage>
  readonly onMessageComplete?: (
    content: string,
    metadata: MetadataEvent | undefined,
    owner: TurnOwner,
    work: TurnWork,
  ) => void
  readonly onMessageError?: (message: string, options: { readonly retryable: boolean }) => void
  readonly onCancel?: () => void
  /** The stored messages may have changed, though no turn has ended here. */
  readonly onMessagesStale?: () => void
  /** A message that never arrived, though the user has stopped waiting for its reply or has left the thread. */
  readonly onMessageUnsent?: (message: SentMessage) => void
  /** Then nothing of the user's may be stored any more. */
  readonly isSigningOut?: boolean
}

interface RunPlan {
  readonly kind: "send" | "retry" | "recovery" | "attach"
  readonly carriedText?: string
  /** The browser had no network when the message was sent. */
  readonly wasOffline?: boolean
  /** The run brought nothing usable but, perhaps, this text. */
  readonly onNothing?: ((text: string) => void) | undefined
}

/** The backend has said that it didn't take the message. A retry may be contending with its own first attempt. */
const wasRefused = ({ error }: StreamLoss, { kind }: RunPlan): boolean =>
  error?.status !== undefined && (EXPECTED_REFUSALS.has(error.code) || (error.code === "contention" && kind === "send"))

/** Runs one thread's turns: follows the reply, recovers a lost stream, and picks up replies that began elsewhere. */
export const makeTurnEngine = (registry: AtomRegistry.AtomRegistry, threadId: string) => {
  const { show, status, streamedContent } = makeAgentDisplay()
  let options: TurnOwnerOptions = {}
  let ownership = IDLE
  /** Moves whenever what was begun earlier stops counting. */
  let runCounter = 0
  let latestRun: StreamRun | undefined
  let recheckTimer: ReturnType<typeof setTimeout> | undefined

  const dispatch = (event: OwnershipEvent) => void (ownership = nextOwnership(ownership, event))
  const isIdle = () => ownership.status === "idle"
  const warn = (text: string, details: object) => console.warn(`agent: ${text}`, { ...details, threadId })

  const supersede = () => {
    runCounter++
    latestRun?.stop()
  }

  /** For an answer that comes later: tells whether no run has begun and no turn has ended since. */
  const watchCounter = () => {
    const taken = runCounter
    return () => runCounter === taken
  }

  const delivery = makeMessageDelivery(registry, threadId, (message) => {
    if (!options.isSigningOut) options.onMessageUnsent?.(message)
  })

  const cancels = makeCancelRequests(threadId, warn)
  const requestCancel = (initiator: "user" | "give-up") => cancels.cancel(initiator, watchCounter())

  // Ending a turn

  const endWith = (display: Partial<AgentDisplayState & RunLists> = {}) => {
    supersede()
    dispatch("RESET")
    show({ ...INITIAL_DISPLAY_STATE, workItems: EMPTY_LISTS.workItems, ...display })
  }

  const endTurn = (event: DeliveryEvent) => {
    delivery.dispatch(event)
    recovery.endTurn()
  }

  const fail = ({ message, retryable }: TurnFailure, event: DeliveryEvent = { type: "TURN_FAILED" }) => {
    endWith({ error: message, retryable })
    endTurn(event)
    options.onMessageError?.(message, { retryable })
  }

  const failLost = (loss: StreamLoss) => {
    if (loss === STALLED) reportUnexpectedApiFailure({ status: 0 }, { method: "POST", url: SEND_PATH })
    fail(loss, { type: "TURN_LOST" })
  }

  const giveUp = (loss: StreamLoss) => {
    if (delivery.current().status !== "none") void requestCancel("give-up")
    failLost(loss)
  }

  const completeWith = (text: string, metadata?: MetadataEvent) => {
    const message = delivery.current()
    if (message.status === "refused") return fail(message.refusal)
    const owner = ownerOf(ownership)
    endWith({ streamedContent: text })
    endTurn({ type: "SETTLED" })
    options.onMessageComplete?.(text, metadata, owner, status.get())
  }
  const complete = (run: StreamRun) => completeWith(run.text(), run.metadata())

  const endCanceled = () => {
    const message = delivery.current()
    if (message.status === "refused") return fail(message.refusal)
    endWith()
    endTurn({ type: "SETTLED" })
  }

  // Stored replies

  const newestReplyId = () => newestReplyOf(options.messages ?? [])?.id

  /** A reload may bring the reply before its stream has ended, or after the stream was lost. */
  const takeStoredReply = (knownId: string | undefined) => {
    const { sent, status: deliveryStatus } = delivery.current()
    const replies = newRepliesIn(options.messages ?? [], knownId, sent)
    // The stopped reply, which that notice announced.
    if (replies.length > 0) show({ cancelUnconfirmed: false })
    const text = streamedContent.get().trim()
    const isWanted = deliveryStatus === "lost" || recovery.handback() !== null || (!isIdle() && text !== "")
    const reply = replies.find((content) => content.trim().startsWith(text))
    if (reply !== undefined && isWanted) completeWith(reply)
  }

  /** When nothing is left to replay, as after a computer's sleep, the reply may still be stored. */
  const unlessStored = async (onMissing: () => void) => {
    const isCurrent = watchCounter()
    const [knownId, { sent }, text] = [newestReplyId(), delivery.current(), streamedContent.get().trim()]
    const replies = await readStoredMessages(threadId, LIVENESS_TIMEOUT_MS).then(
      (messages) => newRepliesIn(messages, knownId, sent),
      () => [], // The turn's own error says that the backend can't be reached.
    )
    if (!isCurrent()) return
    const reply = replies.find((content) => content.trim().startsWith(text)) ?? replies.at(-1)
    if (reply === undefined) onMissing()
    else completeWith(reply)
  }

  // Following a stream

  /** Another turn takes the place of the failed one, whose message would look sent. */
  const giveWay = () => {
    show({ ...INITIAL_DISPLAY_STATE, ...EMPTY_LISTS })
    delivery.leave()(false)
    delivery.dispatch({ type: "SETTLED" })
  }

  const applyEvent = (run: StreamRun, event: AgentStreamEvent) => {
    if (ownership.status === "attaching" && !recovery.handback()) giveWay()
    delivery.dispatch({ type: "ANSWERED" })
    recovery.noteEvents(run.eventCount())
    cancels.forgetStop()
    dispatch("GENERATING")
    if (event._tag === "completed") return complete(run)
    if (event._tag === "failed") return fail({ message: event.reason, retryable: event.retryable !== false })
    if (event._tag === "canceled") return endCanceled()
    show({
      isGenerating: true,
      isSlow: false,
      ...listChanges(status.get(), event),
      ...(event._tag === "token" && { isStreaming: true, streamedContent: run.text() }),
    })
    // A page that opens between a reply's storage and the end of its stream has the reply already.
    const isStored = () => newRepliesIn(options.messages ?? [], undefined, delivery.current().sent).includes(run.text())
    if (event._tag === "metadata" && isStored()) complete(run)
  }

  const runAgentStream = (stream: GenerationStream, plan: RunPlan) => {
    supersede()
    const { kind, onNothing } = plan
    const waiting = recovery.handback()?.display ?? INITIAL_DISPLAY_STATE
    const display =
      plan.carriedText === undefined
        ? waiting
        : { ...INITIAL_DISPLAY_STATE, streamedContent: plan.carriedText, isStreaming: plan.carriedText !== "" }
    dispatch(kind === "attach" ? "ATTACH_FOUND" : "GENERATING")
    // What is shown stays until the other turn turns out to exist: it may be an error.
    if (kind !== "attach") show({ ...EMPTY_LISTS, ...display, isGenerating: true })

    const run = startStreamRun(stream, {
      carriedText: display.streamedContent,
      isRecovery: kind === "recovery",
      onEvent: (event) => applyEvent(run, event),
      onSlow: () => show({ isSlow: true }),
      onOver: (how) => {
        const isGenerating = ownership.status === "generating"
        const wasEmpty = run.eventCount() === 0
        if (how === "ended" ? wasEmpty && (onNothing || !isGenerating) : !isGenerating) {
          dispatch("RESET")
          return onNothing ? onNothing(run.ownText()) : options.onMessagesStale?.()
        }
        if (how === "ended") return isGenerating ? takeLoss(run, plan, CUT_OFF) : complete(run)
        if (how === "stalled") return takeLoss(run, plan, STALLED)
        warn("stream errored", { error: how })
        takeLoss(run, plan, lossOf(how))
      },
    })
    latestRun = run
  }

  /** The stream has ended before the reply was complete. */
  const takeLoss = (run: StreamRun, plan: RunPlan, loss: StreamLoss) => {
    if (run.metadata()) return complete(run)
    const wasEmpty = run.eventCount() === 0
    // The message never left, so there is no turn to wait for: the polls would take over a minute to say so.
    if (plan.wasOffline && wasEmpty && loss.message === UNREACHABLE_MESSAGE) return fail(loss)
    if (plan.kind === "recovery") {
      recovery.noteLostReplay(loss)
      return plan.onNothing?.(run.ownText())
    }
    if (wasEmpty && wasRefused(loss, plan)) delivery.dispatch({ type: "REFUSED", refusal: loss })
    recovery.recover(run, loss)
  }

  const recovery = makeTurnRecovery(threadId, {
    warn,
    watchCounter,
    show,
    unlessStored,
    fail: failLost,
    giveUp,
    rest: () => dispatch("RESET"),
    replay: (plan) => {
      const { sent, status } = delivery.current()
      // Until the send's first event, a replay may be the answer to an earlier message.
      const isUnconfirmed = status === "sending" && sent !== null
      runAgentStream(isUnconfirmed ? subscribeToReplyOf(threadId, sent) : subscribeThreadGeneration(threadId), plan)
    },
  })

  // Attaching from idle

  const poll = async () => {
    if (!isIdle()) return
    const isCurrent = watchCounter()
    try {
      if (cancels.isStopLost() && (await requestCancel("user")) && isCurrent()) options.onMessagesStale?.()
      const isActive = await isGenerationActive(threadId, LIVENESS_TIMEOUT_MS)
      if (!isCurrent() || !isIdle()) return
      if (isActive) recovery.attach()
      else recovery.noteNoneRunning()
    } catch (error) {
      warn("active-generation poll failed", { error })
      if (isCurrent() && isIdle()) recovery.countFailedCheck()
    }
  }

  const checkActiveGeneration = (failureText: string) => {
    const isCurrent = watchCounter()
    const ask = async ([delay, ...laterDelays]: ReadonlyArray<number>) => {
      if (!isCurrent() || !isIdle()) return
      try {
        const isActive = await isGenerationActive(threadId)
        if (!isCurrent() || !isIdle()) return
        if (isActive || (delay === undefined && recovery.handback())) return recovery.attach()
        if (delay === undefined) return
        clearTimeout(recheckTimer)
        recheckTimer = setTimeout(() => void ask(laterDelays), delay)
      } catch (error) {
        warn(failureText, { error })
      }
    }
    void ask(RECHECK_DELAYS_MS)
  }

  // What the owner calls

  const startTurn = (turn: UserTurn, kind: "send" | "retry"): boolean => {
    if (ownership.status === "generating" && ownership.owner === "user") return false
    clearTimeout(recheckTimer)
    recovery.endTurn()
    if (turn.content.length > MAX_MESSAGE_LENGTH) {
      // Nothing is sent, so there is nothing to recover: a re-attach would replay the previous reply.
      fail(tooLong(turn.content.length))
      return false
    }
    dispatch("USER_SEND")
    // An empty turn stores no message that could be looked for.
    delivery.send(turn.content === "" ? null : { ...turn, afterReplyId: newestReplyId() ?? null })
    if (cancels.isStopLost()) void requestCancel("user")
    const reply = sendAgentMessage(threadId, options.workspaceId ?? null, turn)
    // A cancel names only the thread. A send that overtook it would be refused, or be the turn that is cancelled.
    runAgentStream(Stream.unwrap(Effect.promise(() => cancels.answers().then(() => reply))), {
      kind,
      wasOffline: !navigator.onLine,
    })
    return true
  }

  const turnStarter =
    (kind: "send" | "retry") =>
    (content: string, modality: Modality = "text", attachments: UserTurn["attachments"] = []): boolean =>
      startTurn({ content, modality, attachments }, kind)

  const abandon = () => {
    clearTimeout(recheckTimer)
    endWith(EMPTY_LISTS)
    endTurn({ type: "SETTLED" })
  }

  const cancel = (): void => {
    const settle = delivery.leave()
    abandon()
    const isCurrent = watchCounter()
    options.onCancel?.()
    void requestCancel("user").then((outcome) => {
      if (outcome === "unconfirmed" && isCurrent()) show({ cancelUnconfirmed: true })
      settle(false)
    })
  }

  return {
    status,
    streamedContent,
    setOptions: (next: TurnOwnerOptions): void => {
      const [before, knownId] = [options.messages, newestReplyId()]
      options = next
      if (next.messages !== before) takeStoredReply(knownId)
    },

    /** Begins the idle poll. The function that it returns ends everything; the backend's generation runs on. */
    start: (checksAtOnce: boolean): (() => void) => {
      // Not a polled query: the engine decides at each tick whether to ask, and no view shows the answer.
      const pollTimer = setInterval(() => void poll(), IDLE_POLL_MS)
      const listening = new AbortController()
      window.addEventListener("online", () => void poll(), { signal: listening.signal })
      delivery.returnKept()
      if (checksAtOnce) checkActiveGeneration("active-generation check failed on mount")
      return () => {
        clearInterval(pollTimer)
        listening.abort()
        const settle = delivery.leave()
        // On a slow network the user may have gone to another thread before the message has arrived.
        if (delivery.current().status === "sending") {
          latestRun?.stopOnceAnswered(async (isAnswered) => {
            // If the user has come back meanwhile, the thread shows the message as pending until it is settled.
            if (isAnswered) await reloadQuery(registry, latestMessagesQuery(threadId))
            settle(isAnswered)
          })
          latestRun = undefined
        } else {
          settle(false)
        }
        abandon()
      }
    },

    operations: {
      /** False, and nothing is sent, when the message is too long or the user's previous turn is generating. */
      send: turnStarter("send"),
      retry: turnStarter("retry"),
      cancel,
      attachToActiveGeneration: (): void => checkActiveGeneration("on-demand active-generation attach failed"),
    },
  }
}
