import type { ConnectorSourceRef, MessageToolCallWire } from "#web/api/threads/message.ts"
import { providersUsed, toolProvider } from "#web/connectors/vocabulary/tool-provider.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

type Traced = Pick<DisplayMessage, "sourceRefs" | "toolCalls">

export const messageConnectorProviders = ({ sourceRefs, toolCalls }: Traced): ReadonlyArray<string> =>
  providersUsed(
    (sourceRefs ?? []).map(({ provider }) => provider),
    (toolCalls ?? []).map(({ toolName }) => toolName),
  )

/** The calls that a connector served, or null when there are none. */
export const connectorToolCalls = ({ toolCalls }: Traced): ReadonlyArray<MessageToolCallWire> | null => {
  const calls = (toolCalls ?? []).filter(({ toolName }) => toolProvider(toolName) !== null)
  return calls.length > 0 ? calls : null
}

export interface GroupTrace {
  readonly toolCalls: Array<MessageToolCallWire>
  readonly sourceRefs: Array<ConnectorSourceRef>
}

/**
 * A turn that waited for an approval is stored as several messages, and shows one trace: on its first message. The
 * messages that resume it map to null.
 */
export const groupResumedMessages = (
  messages: ReadonlyArray<Traced & Pick<DisplayMessage, "id" | "resumesMessageId">>,
): ReadonlyMap<string, GroupTrace | null> => {
  const ids = new Set(messages.map(({ id }) => id))
  const roots = new Map<string, string>()
  const groups = new Map<string, GroupTrace>()
  for (const { id, resumesMessageId: resumed, sourceRefs, toolCalls } of messages) {
    const root = resumed && ids.has(resumed) ? (roots.get(resumed) ?? resumed) : id
    const group = groups.get(root) ?? { toolCalls: [], sourceRefs: [] }
    group.toolCalls.push(...(toolCalls ?? []))
    group.sourceRefs.push(...(sourceRefs ?? []))
    roots.set(id, root)
    groups.set(root, group)
  }
  return new Map(messages.map(({ id }) => [id, roots.get(id) === id ? groups.get(id)! : null]))
}
