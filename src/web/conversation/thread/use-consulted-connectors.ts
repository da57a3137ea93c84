import { useEffect, useMemo, useRef } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { ConsultedConnectors } from "#web/api/threads/thread.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { messageConnectorProviders } from "../messages/trace/message-trace.ts"

export type ConsultedConnector = ConsultedConnectors["items"][number]

/** One entry for each provider, with its latest time, in the order in which the providers first appear. */
export const mergeConsultedConnectors = (
  listed: ReadonlyArray<ConsultedConnector>,
  messages: ReadonlyArray<DisplayMessage>,
): ReadonlyArray<ConsultedConnector> => {
  const latest = new Map<string, string>()
  const note = (provider: string, time: string) => {
    if (time > (latest.get(provider) ?? "")) latest.set(provider, time)
  }
  for (const { lastAccessedAt, provider } of listed) note(provider, lastAccessedAt)
  for (const message of messages) {
    for (const provider of messageConnectorProviders(message)) note(provider, message.createdAt ?? "")
  }
  return Array.from(latest, ([provider, lastAccessedAt]) => ({ provider, lastAccessedAt }))
}

/** The connectors that the assistant has used in a thread, also in messages that aren't loaded. */
export const useConsultedConnectors = (threadId: string | null, messages: ReadonlyArray<DisplayMessage>) => {
  const { data, refresh } = useQuery(
    threadId ? ApiClient.query(ThreadsGroup, "listConsultedConnectors", { path: { id: threadId } }) : null,
  )

  const lastMessageId = messages.at(-1)?.id
  const seen = useRef({ threadId, lastMessageId })
  useEffect(() => {
    // Another thread has a read of its own, which has only just begun.
    if (seen.current.threadId === threadId && seen.current.lastMessageId !== lastMessageId) refresh()
    seen.current = { threadId, lastMessageId }
  }, [threadId, lastMessageId, refresh])

  return useMemo(() => mergeConsultedConnectors(data?.items ?? [], messages), [data, messages])
}
