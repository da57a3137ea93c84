import { useSyncExternalStore } from "react"
import type { ConversationalAction } from "#web/api/actions/conversational-action.ts"
import type { AgentStreamEvent, ArtifactRef, WorkEndEvent, WorkStartEvent } from "#web/api/agent/agent-stream-event.ts"
import type { ConnectorSourceRef, MessageToolCallWire } from "#web/api/threads/message.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"

export interface AgentDisplayState {
  readonly isGenerating: boolean
  /** Reply text is being shown. */
  readonly isStreaming: boolean
  /** After a completed turn, its final text. */
  readonly streamedContent: string
  readonly error: string | null
  readonly retryable: boolean
  readonly isSlow: boolean
  /** The backend didn't confirm the user's cancel, so the reply may still arrive. */
  readonly cancelUnconfirmed: boolean
}

export const INITIAL_DISPLAY_STATE: AgentDisplayState = {
  isGenerating: false,
  isStreaming: false,
  streamedContent: "",
  error: null,
  retryable: true,
  isSlow: false,
  cancelUnconfirmed: false,
}

export type WorkItem = Omit<WorkStartEvent, "_tag">
export type CompletedWork = Omit<WorkEndEvent, "_tag">

export interface RunLists {
  /** The steps that are running, in the order of their start. */
  readonly workItems: ReadonlyArray<WorkItem>
  /** Every step that has started. Kept here, because a replay starts and ends a step between two renders. */
  readonly turnWorkItems: ReadonlyArray<WorkItem>
  readonly completedWork: ReadonlyArray<CompletedWork>
  readonly artifacts: ReadonlyArray<ArtifactRef>
  readonly streamActions: ReadonlyArray<ConversationalAction> | null
}

export const EMPTY_LISTS: RunLists = {
  workItems: [],
  turnWorkItems: [],
  completedWork: [],
  artifacts: [],
  streamActions: null,
}

/** What an event changes in the lists. */
export const listChanges = (lists: RunLists, event: AgentStreamEvent): Partial<RunLists> => {
  switch (event._tag) {
    case "work_start": {
      const { _tag, ...item } = event
      const isKnown = lists.turnWorkItems.some(({ id }) => id === item.id)
      return {
        workItems: [...lists.workItems, item],
        ...(!isKnown && { turnWorkItems: [...lists.turnWorkItems, item] }),
      }
    }
    case "work_end": {
      const { _tag, ...done } = event
      const workItems = lists.workItems.filter(({ id }) => id !== done.id)
      return { workItems, completedWork: [...lists.completedWork, done] }
    }
    case "metadata":
      return {
        workItems: EMPTY_LISTS.workItems,
        ...(event.artifacts.length > 0 && { artifacts: event.artifacts }),
        ...(event.actions?.length && { streamActions: event.actions }),
      }
    default:
      return {}
  }
}

export type TurnWork = Pick<RunLists, "completedWork" | "turnWorkItems">

/** A turn's steps as a message stores them, except for their arguments and sources, which the stream doesn't carry. */
export const traceOfTurn = ({ completedWork, turnWorkItems }: TurnWork) => ({
  toolCalls: turnWorkItems.map(({ id, name }): MessageToolCallWire => ({ id, toolName: name, args: null })),
  sourceRefs: completedWork.flatMap(({ providers = [] }) => providers.map(presenceOf)),
})

const presenceOf = (provider: string): ConnectorSourceRef => ({
  provider,
  kind: "presence",
  externalId: provider,
  title: "",
  snippet: null,
  url: null,
  wasCreated: false,
})

export interface Observed<A> {
  readonly get: () => A
  readonly subscribe: (listener: () => void) => () => void
}

/** All that changes only a few times in a turn. */
export type AgentStatus = Omit<AgentDisplayState, "streamedContent"> & RunLists

/** The reply text has subscribers of its own, so that a token renders only the component that draws it. */
export const makeAgentDisplay = () => {
  const { streamedContent: noText, ...initial } = INITIAL_DISPLAY_STATE
  let text = noText
  let status: AgentStatus = { ...initial, ...EMPTY_LISTS }
  const [textListeners, statusListeners] = [makeListenerSet(), makeListenerSet()]

  return {
    status: { get: () => status, subscribe: statusListeners.add } satisfies Observed<AgentStatus>,
    streamedContent: { get: () => text, subscribe: textListeners.add } satisfies Observed<string>,
    show: ({ streamedContent = text, ...change }: Partial<AgentDisplayState & RunLists>): void => {
      const hasNewText = streamedContent !== text
      const hasNewStatus = Object.entries(change).some(([key, value]) => status[key as keyof AgentStatus] !== value)
      text = streamedContent
      if (hasNewStatus) status = { ...status, ...change }
      if (hasNewText) textListeners.emit()
      if (hasNewStatus) statusListeners.emit()
    },
  }
}

/** The text of `agent.streamedContent`. Call it in the smallest component that needs it: it renders for every token. */
export const useStreamedContent = ({ get, subscribe }: Observed<string>): string => useSyncExternalStore(subscribe, get)
