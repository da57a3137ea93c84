import { useAtomValue } from "@effect/atom-react"
import { useEffectEvent, useLayoutEffect, useRef, useState } from "react"
import type { CompanionCardKind } from "#web/api/actions/action-records.ts"
import type { CompanionCard, OnCallActionReason } from "#web/api/assistance/on-call-action.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { NOTICE_PREFIX, PENDING_MESSAGE_PREFIX } from "#web/threads/messages/display-message.ts"
import type { Turn } from "#web/threads/messages/turn-counts.ts"
import { usePendingTurns } from "#web/threads/messages/use-pending-turns.ts"
import { type TranscriptLine, transcriptLineKey } from "../transcript/transcript-line.ts"
import { type BusyRegistryResult, onCallActionBusyRegistryAtom } from "./busy-registry.ts"
import {
  isCardOf,
  QUICK_ACTION_CARD_KIND,
  type QuickAction,
  quickActionErrorText,
  type QuickActionResult,
  requestLineAnswer,
  requestQuickAction,
  STILL_CONNECTING_TEXT,
} from "./quick-actions.ts"
import { useOnKeyChange } from "./use-on-key-change.ts"

/** Shown in the thread until the stored messages hold it. Without content it is a placeholder for its card. */
export interface PendingCardTurn {
  readonly id: string
  readonly role: "assistant"
  readonly content: string
  readonly card?: { readonly cardId: string; readonly kind: CompanionCardKind; readonly sourceLine: string | null }
}

/** Where the call stood when a card was asked for. */
export interface PromptCardMeta {
  readonly elapsedMinutes: number
  readonly agendaItemText: string | null
}

/** Gets an answer that has no card. True means that the caller shows it, and the thread needn't. */
export type NoticeHandler = (notice: string, reason: OnCallActionReason | undefined) => boolean

export interface OnCallActionsOptions {
  readonly botSessionId: string | null
  readonly threadId: string
  /** The stored ones. */
  readonly messages: ReadonlyArray<Turn>
  readonly onRefreshMessages: () => void
  readonly captureCardMeta?: (() => PromptCardMeta | null) | undefined
  readonly onQuickActionCard?: (() => void) | undefined
}

/** What a thread is busy with. */
type Running = { readonly action: QuickAction } | { readonly lineKey: string }

interface Flow {
  readonly running: Running
  readonly kind: CompanionCardKind
  readonly request: (sessionId: string) => Promise<QuickActionResult>
  readonly onNotice?: NoticeHandler | undefined
  readonly onAnswered: (card: CompanionCard | undefined) => void
}

const NO_META: ReadonlyMap<string, PromptCardMeta> = new Map()
const NO_LINES = { keys: new Set() as ReadonlySet<string>, messageIds: new Map() as ReadonlyMap<string, string> }

/** The quick actions of a thread during a call, with their pending turns. Those that the call pill starts show too. */
export const useOnCallActions = (options: OnCallActionsOptions) => {
  const { botSessionId: sessionId, messages, threadId } = options
  const latest = useRef(options)
  useLayoutEffect(() => {
    latest.current = options
  })

  const busy = useAtomValue(onCallActionBusyRegistryAtom)
  const { clearPending, pendingTurns, setPendingAssistant } = usePendingTurns<PendingCardTurn>(messages)
  const { run } = useWrite((request: () => Promise<QuickActionResult>) => request(), {
    failureToast: quickActionErrorText,
  })
  const [running, showRunning] = useState<Running | null>(null)
  /** The same, but current even before the next render. */
  const latestRunning = useRef<Running | null>(null)
  const setRunning = (next: Running | null) => {
    latestRunning.current = next
    showRunning(next)
  }
  const [promptCardMeta, setPromptCardMeta] = useState(NO_META)
  const [messagedLines, setMessagedLines] = useState(NO_LINES)
  const turnCount = useRef(0)
  /** Raised by each change of thread or call. An answer from before it is stale. */
  const generation = useRef(0)

  const reset = () => {
    generation.current++
    clearPending()
    setRunning(null)
    setPromptCardMeta(NO_META)
  }
  useOnKeyChange(threadId, reset)
  useOnKeyChange(sessionId, () => {
    reset()
    setMessagedLines(NO_LINES)
  })

  const showNotice = (content: string) =>
    setPendingAssistant({ id: `${NOTICE_PREFIX}${++turnCount.current}`, role: "assistant", content })

  /** Shows a placeholder, and returns the ways to end it. */
  const beginCard = (kind: CompanionCardKind) => {
    const id = `${PENDING_MESSAGE_PREFIX}card-${++turnCount.current}`
    const turn = { id, role: "assistant" } as const
    // Live suggestions and the cards of earlier actions may arrive while this one is still being written.
    setPendingAssistant({ ...turn, content: "", card: { cardId: id, kind, sourceLine: null } }, isCardOf(kind))
    return {
      showCard: ({ content, id: cardId, messageId, sourceLine }: CompanionCard) => {
        // The thread's own stream may have brought the message first, and no later one would replace a second copy.
        const isStored = latest.current.messages.some((message) => message.id === messageId)
        setPendingAssistant(isStored ? null : { ...turn, content, card: { cardId, kind, sourceLine } })
        latest.current.onRefreshMessages()
      },
      showNotice,
      remove: () => setPendingAssistant(null),
      fail: () => {
        setPendingAssistant(null)
        latest.current.onRefreshMessages()
      },
    }
  }

  const finishFlow = async (session: string, { kind, onAnswered, onNotice, request }: Flow): Promise<void> => {
    const startedIn = generation.current
    const placeholder = beginCard(kind)
    const result = await run(() => request(session))
    busy.releaseLocalFlow(threadId)
    if (generation.current !== startedIn || (!result.ok && result.isAbandoned)) return
    setRunning(null)
    if (!result.ok) return placeholder.fail()
    const { card, notice, reason } = result.value
    if (card) placeholder.showCard(card)
    else if (onNotice?.(notice, reason)) placeholder.remove()
    else placeholder.showNotice(notice)
    onAnswered(card)
  }

  const startFlow = (flow: Flow): boolean => {
    if (latestRunning.current !== null) return false
    if (sessionId === null) {
      console.warn("on-call-actions: prompt dispatched with no bound session", { threadId })
      showNotice(STILL_CONNECTING_TEXT)
      return false
    }
    busy.claimLocalFlow(threadId)
    setRunning(flow.running)
    void finishFlow(sessionId, flow)
    return true
  }

  /** Returns the function that hears how the pill's action ended. */
  const showPillAction = useEffectEvent((action: QuickAction) => {
    const startedIn = generation.current
    const placeholder = beginCard(QUICK_ACTION_CARD_KIND[action])
    setRunning({ action })
    return (result: BusyRegistryResult) => {
      if (generation.current !== startedIn) return
      setRunning(null)
      if (result.kind === "failed") return placeholder.fail()
      if (result.kind === "notice") return placeholder.showNotice(result.notice)
      placeholder.showCard(result.card)
      latest.current.onQuickActionCard?.()
    }
  })
  // After the resets above, which would remove the placeholder of an action that is already running.
  useLayoutEffect(() => {
    let settle: ((result: BusyRegistryResult) => void) | undefined
    return busy.subscribe(threadId, {
      onStarted: (action) => (settle = showPillAction(action)),
      onSettled: (result) => settle?.(result),
    })
  }, [busy, threadId])

  /** False when it didn't start. */
  const runQuickAction = (action: QuickAction, onNotice?: NoticeHandler): boolean => {
    const meta = options.captureCardMeta?.()
    return startFlow({
      running: { action },
      kind: QUICK_ACTION_CARD_KIND[action],
      request: (session) => requestQuickAction(action, session, threadId),
      onNotice,
      onAnswered: (card) => {
        if (!card) return
        latest.current.onQuickActionCard?.()
        if (meta) setPromptCardMeta((held) => new Map(held).set(card.id, meta))
      },
    })
  }

  const messageOrvo = (line: TranscriptLine): void => {
    const lineKey = transcriptLineKey(line)
    startFlow({
      running: { lineKey },
      kind: "turn_ask",
      request: (session) => requestLineAnswer(line, session, threadId),
      onAnswered: (card) =>
        setMessagedLines(({ keys, messageIds }) => ({
          keys: new Set(keys).add(lineKey),
          messageIds: card ? new Map(messageIds).set(lineKey, card.messageId) : messageIds,
        })),
    })
  }

  /** For a text that is known only later. It is dropped if the thread has changed or is busy by then. */
  const beginNotice = () => (text: string) => {
    if (latest.current.threadId === threadId && latestRunning.current === null) showNotice(text)
  }

  const askingLineKey = running && "lineKey" in running ? running.lineKey : null
  return {
    pendingTurns,
    runningAction: running && "action" in running ? running.action : null,
    isAsking: askingLineKey !== null,
    askingLineKey,
    runQuickAction,
    beginNotice,
    messageOrvo,
    messagedLineKeys: messagedLines.keys,
    messagedLineMessageIds: messagedLines.messageIds,
    promptCardMeta,
  }
}
