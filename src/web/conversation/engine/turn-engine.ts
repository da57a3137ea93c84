import { Effect, Stream } from "effect"
import type { AgentStreamEvent, MetadataEvent } from "#web/api/agent/agent-stream-event.ts"
import { reportUnexpectedApiFailure } from "#web/api/client/unexpected-failure.ts"
import type { Modality } from "#web/api/common/modality.ts"
import { MAX_MESSAGE_LENGTH } from "#web/api/threads/message-length.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { currentUserSession } from "#web/base/auth/user-session.ts"
import {
  type AgentDisplayState,
  EMPTY_LISTS,
  INITIAL_DISPLAY_STATE,
  listChanges,
  makeAgentDisplay,
  type TurnWork,
} from "./agent-display.ts"
import {
  cancelGeneration,
  EXPECTED_REFUSALS,
  type GenerationStream,
  isGenerationActive,
  readStoredMessages,
  SEND_PATH,
  sendAgentMessage,
  subscribeThreadGeneration,
  subscribeToReplyOf,
  type UserTurn,
} from "./agent-requests.ts"
import { newestReplyOf } from "./pending-messages.ts"
import { hasArrived, interruptedMessage, newRepliesIn, type SentMessage } from "./stored-turn.ts"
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
import { IDLE, nextOwnership, ownerOf, type OwnershipEvent, type TurnOwner } from "./turn-ownership.ts"

export const MAX_HANDBACKS = 3
export const LIVENESS_TIMEOUT_MS = 10_000
export const IDLE_POLL_MS = 20_000
/** The longest that a send waits for the answer to a cancel. */
export const CANCEL_WAIT_MS = 10_000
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
  readonly onMessageUnsent?: (content: string) => void
  /** Then nothing of the user's may be stored any more. */
  readonly isSigningOut?: boolean
}

/** A lost turn that may still run on the backend. It is left to the idle poll, and looks slow meanwhile. */
interface Handback {
  readonly surface: () => void
  readonly display: AgentDisplayState
  failedChecks: number
}

/** One turn's attempts at recovery. */
interface RecoveryRecord {
  /** Hand-backs since the last progress. */
  suppressed: number
  /** The most events that one run has delivered. A replay repeats the old ones, so only more than that is progress. */
  progressMark: number
  handback: Handback | null
  readonly userSend: boolean
  /** Null for a turn that the user hasn't begun here, or that has no text. */
  sent: SentMessage | null
  /** Until the send's first event, a replay may be the answer to an earlier message. */
  isUnconfirmed: boolean
  /** Set when the backend has refused the send. Whatever is replayed then belongs to another turn. */
  showRefusal: (() => void) | null
}

const freshRecord = (userSend = false): RecoveryRecord => ({
  suppressed: 0,
  progressMark: 0,
  handback: null,
  userSend,
  sent: null,
  isUnconfirmed: false,
  showRefusal: null,
})

interface RunPlan {
  readonly kind: "send" | "retry" | "recovery" | "attach"
  readonly carriedText?: string
  /** The browser had no network when the message was sent. */
  readonly wasOffline?: boolean
  /** The run brought nothing usable. */
  readonly onNothing?: (() => void) | undefined
}

/** The backend has said that it didn't take the message. A retry may be contending with its own first attempt. */
const wasRefused = ({ error }: StreamLoss, { kind }: RunPlan): boolean =>
  error?.status !== undefined && (EXPECTED_REFUSALS.has(error.code) || (error.code === "contention" && kind === "send"))

/** Runs one thread's turns: follows the reply, recovers a lost stream, and picks up replies that began elsewhere. */
export const makeTurnEngine = (threadId: string) => {
  const { show, status, streamedContent } = makeAgentDisplay()
  let options: TurnOwnerOptions = {}
  let ownership = IDLE
  let recovery = freshRecord()
  /** Moves whenever what was begun earlier stops counting. */
  let runCounter = 0
  let latestRun: StreamRun | undefined
  /** Of the user's failed turn, whose message may be shown without being stored. */
  let failed: SentMessage | null = null
  /** That turn was lost, and its reply may be stored all the same. */
  let isReplyMissing = false
  let recheckTimer: ReturnType<typeof setTimeout> | undefined
  /** Settles when every cancel request so far has been answered, or has taken too long. */
  let cancelsAnswered: Promise<unknown> = Promise.resolve()
  /** The user's stop got no answer, so the reply may go on. The cancel is repeated before anything else is asked. */
  let isCancelLost = false

  const dispatch = (event: OwnershipEvent) => void (ownership = nextOwnership(ownership, event))
  const isIdle = () => ownership.status === "idle"
  const warn = (text: string, details: object) => console.warn(`agent: ${text}`, { ...details, threadId })
  const track = (name: string, details: object) =>
    getAnalytics().trackEvent(`agent.stream.${name}`, { threadId, ...details })

  const supersede = () => {
    runCounter++
    isReplyMissing = false
    latestRun?.stop()
  }

  /** For an answer that comes later: tells whether nothing has begun since. */
  const watchCounter = () => {
    const taken = runCounter
    return () => runCounter === taken
  }

  const requestCancel = (initiator: "user" | "give-up") => {
    const isCurrent = watchCounter()
    const answered = cancelGeneration(threadId, initiator).then(
      (outcome) => {
        isCancelLost = false
        return outcome
      },
      (error: unknown) => {
        isCancelLost ||= initiator === "user" && isCurrent()
        warn(`cancelGeneration on ${initiator === "user" ? "user cancel" : "give-up"} failed`, { error })
      },
    )
    const waited = Effect.timeoutOption(
      Effect.promise(() => answered),
      CANCEL_WAIT_MS,
    )
    cancelsAnswered = Promise.all([cancelsAnswered, Effect.runPromise(waited)])
    return answered
  }

  const replay = (): GenerationStream =>
    recovery.sent && recovery.isUnconfirmed
      ? subscribeToReplyOf(threadId, recovery.sent)
      : subscribeThreadGeneration(threadId)

  // Ending a turn

  const endWith = (display: Partial<AgentDisplayState> = {}) => {
    latestRun?.stop()
    dispatch("RESET")
    show({ ...INITIAL_DISPLAY_STATE, workItems: EMPTY_LISTS.workItems, ...display })
  }

  const fail = ({ message, retryable }: TurnFailure) => {
    endWith({ error: message, retryable })
    failed = recovery.sent
    recovery = freshRecord()
    options.onMessageError?.(message, { retryable })
  }

  const completeWith = (text: string, metadata?: MetadataEvent) => {
    if (recovery.showRefusal) return recovery.showRefusal()
    const owner = ownerOf(ownership)
    endWith({ streamedContent: text })
    recovery = freshRecord()
    options.onMessageComplete?.(text, metadata, owner, status.get())
  }
  const complete = (run: StreamRun) => completeWith(run.text(), run.metadata())

  const endCanceled = () => {
    if (recovery.showRefusal) return recovery.showRefusal()
    endWith()
    recovery = freshRecord()
  }

  // Stored replies

  const newestReplyId = () => newestReplyOf(options.messages ?? [])?.id

  /** A reload may bring the reply before its stream has ended, or after the stream was lost. */
  const takeStoredReply = (knownId: string | undefined) => {
    const replies = newRepliesIn(options.messages ?? [], knownId, isReplyMissing ? failed : recovery.sent)
    // The stopped reply, which that notice announced.
    if (replies.length > 0) show({ cancelUnconfirmed: false })
    const text = streamedContent.get().trim()
    const isAwaited = isReplyMissing || recovery.handback !== null || (!isIdle() && text !== "")
    const reply = replies.find((content) => content.trim().startsWith(text))
    if (reply === undefined || !isAwaited) return
    supersede()
    completeWith(reply)
  }

  /** When nothing is left to replay, as after a computer's sleep, the reply may still be stored. */
  const unlessStored = async (onMissing: () => void) => {
    const isCurrent = watchCounter()
    const [knownId, { sent }, text] = [newestReplyId(), recovery, streamedContent.get().trim()]
    const replies = await readStoredMessages(threadId, LIVENESS_TIMEOUT_MS).then(
      (messages) => newRepliesIn(messages, knownId, sent),
      () => [], // The turn's own error says that the backend can't be reached.
    )
    if (!isCurrent()) return
    const reply = replies.find((content) => content.trim().startsWith(text)) ?? replies.at(-1)
    if (reply === undefined) onMissing()
    else completeWith(reply)
  }

  /** The message that may not have arrived. */
  const unconfirmedMessage = () => (recovery.isUnconfirmed || recovery.showRefusal ? recovery.sent : null)

  const returnUnlessStored = async (sent: SentMessage | null) => {
    if (sent === null) return
    const messages = await readStoredMessages(threadId, LIVENESS_TIMEOUT_MS).catch(() => []) // Better twice than never.
    if (!hasArrived(messages, sent) && !options.isSigningOut) options.onMessageUnsent?.(sent.content)
  }

  // Following a stream

  /** Another turn takes the place of the failed one, whose message would look sent. */
  const giveWay = () => {
    show({ ...INITIAL_DISPLAY_STATE, ...EMPTY_LISTS })
    const sent = failed
    failed = null
    void returnUnlessStored(sent)
  }

  const applyEvent = (run: StreamRun, event: AgentStreamEvent) => {
    if (ownership.status === "attaching" && !recovery.handback) giveWay()
    recovery.handback = null
    recovery.isUnconfirmed = false
    isCancelLost = false // A repeated cancel would stop this turn.
    if (run.eventCount() > recovery.progressMark) {
      recovery.progressMark = run.eventCount()
      recovery.suppressed = 0
    }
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
    const isStored = () => newRepliesIn(options.messages ?? [], undefined, recovery.sent).includes(run.text())
    if (event._tag === "metadata" && isStored()) complete(run)
  }

  const runAgentStream = (stream: GenerationStream, plan: RunPlan) => {
    supersede()
    const { kind, onNothing } = plan
    const waiting = recovery.handback?.display ?? INITIAL_DISPLAY_STATE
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
          return onNothing ? onNothing() : options.onMessagesStale?.()
        }
        if (how === "ended") return isGenerating ? recover(run, plan, CUT_OFF) : complete(run)
        if (how === "stalled") return recover(run, plan, STALLED)
        warn("stream errored", { error: how })
        recover(run, plan, lossOf(how))
      },
    })
    latestRun = run
  }

  // Recovery

  const recover = (run: StreamRun, plan: RunPlan, loss: StreamLoss) => {
    const { reason } = loss
    if (run.metadata()) return complete(run)
    // The message never left, so there is no turn to wait for: the polls would take over a minute to say so.
    if (plan.wasOffline && run.eventCount() === 0 && loss.message === UNREACHABLE_MESSAGE) return fail(loss)
    if (plan.kind === "recovery") {
      warn("recovery attempt did not produce a result", { reason })
      track("recovery_gave_up", { reason, cause: "inconclusive" })
      return plan.onNothing?.()
    }

    const isUsers = ownerOf(ownership) === "user" || recovery.userSend
    const showError = () => {
      if (loss === STALLED) reportUnexpectedApiFailure({ status: 0 }, { method: "POST", url: SEND_PATH })
      const { showRefusal } = recovery
      fail(loss)
      isReplyMissing = showRefusal === null
    }
    const giveUp = () => {
      void requestCancel("give-up")
      showError()
    }
    if (run.eventCount() === 0 && wasRefused(loss, plan)) {
      recovery.isUnconfirmed = false
      recovery.showRefusal = showError
    }

    warn("recovering dropped in-thread stream", { reason })
    track("recovery_attempted", { reason })
    runAgentStream(replay(), {
      kind: "recovery",
      carriedText: run.text(),
      onNothing: () => {
        warn("recovery found nothing buffered", { reason })
        track("recovery_gave_up", { reason, cause: "empty" })
        if (loss.error?.code === "contention") return showError()
        const replayed = latestRun?.ownText() ?? ""
        const text = replayed.length > run.text().length ? replayed : run.text()
        void checkLiveness(text, showError, isUsers ? giveUp : showError)
      },
    })
  }

  const checkLiveness = async (text: string, showError: () => void, onDead: () => void) => {
    const slow = { isGenerating: true, isSlow: true, isStreaming: text !== "", streamedContent: text }
    const handback: Handback = { surface: showError, display: { ...INITIAL_DISPLAY_STATE, ...slow }, failedChecks: 0 }
    recovery.handback = handback
    show(handback.display)

    const isCurrent = watchCounter()
    const mayBeAlive = await isGenerationActive(threadId, LIVENESS_TIMEOUT_MS).catch((error: unknown) => {
      warn("give-up liveness check failed", { error })
      return true
    })
    if (!isCurrent() || recovery.handback !== handback) return
    if (!mayBeAlive) void unlessStored(onDead)
    else if (++recovery.suppressed > MAX_HANDBACKS) showError()
    else dispatch("RESET")
  }

  // Attaching from idle

  const countFailedCheck = (handback: Handback) => {
    if (recovery.handback !== handback) return
    if (++handback.failedChecks > MAX_HANDBACKS) handback.surface()
    else show(handback.display)
  }

  const attach = () => {
    const { handback } = recovery
    const onNothing = handback ? () => countFailedCheck(handback) : undefined
    runAgentStream(replay(), { kind: "attach", onNothing })
  }

  /** For a turn that has ended, by the backend's own answer: asking again would bring nothing either. */
  const attachOnce = ({ surface }: Handback) => runAgentStream(replay(), { kind: "attach", onNothing: surface })

  const poll = async () => {
    if (!isIdle()) return
    const isCurrent = watchCounter()
    try {
      if (isCancelLost && (await requestCancel("user")) && isCurrent()) options.onMessagesStale?.()
      const isActive = await isGenerationActive(threadId, LIVENESS_TIMEOUT_MS)
      if (!isCurrent() || !isIdle()) return
      const { handback } = recovery
      if (isActive) attach()
      // A turn that was handed back may have ended meanwhile, and then its reply is stored or can still be replayed.
      else if (handback) void unlessStored(() => attachOnce(handback))
      else recovery = freshRecord()
    } catch (error) {
      warn("active-generation poll failed", { error })
      if (isCurrent() && isIdle() && recovery.handback) countFailedCheck(recovery.handback)
    }
  }

  const checkActiveGeneration = (failureText: string) => {
    const isCurrent = watchCounter()
    const ask = async ([delay, ...laterDelays]: ReadonlyArray<number>) => {
      if (!isCurrent() || !isIdle()) return
      try {
        const isActive = await isGenerationActive(threadId)
        if (!isCurrent() || !isIdle()) return
        if (isActive || (delay === undefined && recovery.handback)) return attach()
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
    failed = null
    // A turn that is waited for may be replaced, and its message may never have arrived.
    const replaced = unconfirmedMessage()
    if (replaced?.content !== turn.content) void returnUnlessStored(replaced)
    recovery = freshRecord(true)
    dispatch("USER_SEND")
    if (turn.content.length > MAX_MESSAGE_LENGTH) {
      // Nothing is sent, so there is nothing to recover: a re-attach would replay the previous reply.
      supersede()
      fail(tooLong(turn.content.length))
      return false
    }
    // An empty turn stores no message that could be looked for.
    if (turn.content !== "") recovery.sent = { content: turn.content, afterReplyId: newestReplyId() ?? null }
    recovery.isUnconfirmed = true
    if (isCancelLost) void requestCancel("user")
    const reply = sendAgentMessage(threadId, options.workspaceId ?? null, turn)
    // A cancel names only the thread. A send that overtook it would be refused, or be the turn that is cancelled.
    runAgentStream(Stream.unwrap(Effect.promise(() => cancelsAnswered.then(() => reply))), {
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
    supersede()
    dispatch("RESET")
    recovery = freshRecord()
    show({ ...INITIAL_DISPLAY_STATE, ...EMPTY_LISTS })
  }

  const cancel = (): void => {
    const unconfirmed = unconfirmedMessage() ?? failed
    failed = null
    abandon()
    const isCurrent = watchCounter()
    options.onCancel?.()
    void requestCancel("user").then((outcome) => {
      if (outcome === "unconfirmed" && isCurrent()) show({ cancelUnconfirmed: true })
      void returnUnlessStored(unconfirmed)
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
      const interrupted = interruptedMessage(threadId)
      void returnUnlessStored(interrupted.read())
      interrupted.write(null)
      const keepUnconfirmed = () => options.isSigningOut || interrupted.write(unconfirmedMessage())
      window.addEventListener("pagehide", keepUnconfirmed, { signal: listening.signal })
      if (checksAtOnce) checkActiveGeneration("active-generation check failed on mount")
      return () => {
        clearInterval(pollTimer)
        listening.abort()
        const unconfirmed = unconfirmedMessage()
        // Whether it has arrived can only be asked after the next sign-in.
        if (currentUserSession().hasEnded()) keepUnconfirmed()
        // On a slow network the user may have gone to another thread before the message has arrived.
        if (recovery.isUnconfirmed) {
          latestRun?.stopOnceAnswered(() => void returnUnlessStored(unconfirmed))
          latestRun = undefined
        } else {
          void returnUnlessStored(unconfirmed)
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
