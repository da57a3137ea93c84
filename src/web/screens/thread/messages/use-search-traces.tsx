import { Equal } from "effect"
import { type ReactNode, useCallback, useMemo, useState } from "react"
import {
  connectorToolCalls,
  type GroupTrace,
  groupResumedMessages,
  messageConnectorProviders,
} from "#web/conversation/messages/trace/message-trace.ts"
import { SearchTrace } from "#web/conversation/messages/trace/search-trace.tsx"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

type Traces = ReadonlyMap<string, GroupTrace | null>

/** The traces that differ from the message's own: null for a message whose steps are listed with an earlier one. */
const resumedTracesOf = (messages: ReadonlyArray<DisplayMessage>): Traces => {
  if (!messages.some(({ resumesMessageId }) => resumesMessageId)) return new Map()
  const resumed = new Set(messages.map(({ resumesMessageId }) => resumesMessageId))
  return new Map([...groupResumedMessages(messages)].filter(([id, trace]) => trace === null || resumed.has(id)))
}

/** Keeps its identity until a trace changes: a new one renders every reply again. */
const useResumedTraces = (messages: ReadonlyArray<DisplayMessage>): Traces => {
  const traces = useMemo(() => resumedTracesOf(messages), [messages])
  const [held, setHeld] = useState(traces)
  if (held === traces || Equal.equals(held, traces)) return held
  setHeld(traces)
  return traces
}

/** The `renderSearchTraceForMessage` of a message list. Give it every stored message, also those that aren't shown. */
export const useSearchTraces = (messages: ReadonlyArray<DisplayMessage>): ((message: DisplayMessage) => ReactNode) => {
  const traces = useResumedTraces(messages)
  return useCallback(
    (message) => {
      const trace = traces.has(message.id) ? traces.get(message.id) : message
      return (
        trace && (
          <SearchTrace toolCalls={connectorToolCalls(trace)} connectorProviders={messageConnectorProviders(trace)} />
        )
      )
    },
    [traces],
  )
}
