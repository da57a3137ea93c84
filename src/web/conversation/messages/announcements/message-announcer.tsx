import { useCallback, useMemo, useState } from "react"
import { Announcer } from "#design-system/status/announcer.tsx"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { sourceDisplayLabel } from "#web/base/source-labels.ts"
import { type DisplayMessage, NOTICE_PREFIX } from "#web/threads/messages/display-message.ts"
import { isPendingMessage } from "../list/message-rules.ts"
import { messageSpeech } from "./message-speech.ts"

interface Props {
  /** All that are shown, oldest first. The pending ones are left out: a reply is read out when it is finished. */
  readonly messages: ReadonlyArray<DisplayMessage>
  readonly messagesLoading: boolean
  readonly artifactMap: ReadonlyMap<string, ArtifactListItem>
}

/** Reads out what others add to a conversation while it is open. Key it by the thread. */
export const MessageAnnouncer = ({ artifactMap, messages, messagesLoading }: Props) => {
  const finished = useMemo(
    () => messages.filter((message) => !isPendingMessage(message) || message.id.startsWith(NOTICE_PREFIX)),
    [messages],
  )
  const [firstIds, setFirstIds] = useState<ReadonlySet<string> | null>(null)
  if (firstIds === null && !messagesLoading) setFirstIds(new Set(finished.map(({ id }) => id)))

  const arrived = useMemo(() => {
    if (firstIds === null) return null
    const olderCount = finished.findIndex(({ id }) => firstIds.has(id))
    return finished.slice(Math.max(0, olderCount)).filter(({ role }) => role !== "user")
  }, [finished, firstIds])
  const artifacts = useMemo(
    () => arrived && arrived.flatMap(({ artifactIds }) => (artifactIds ?? []).map((id) => ({ id }))),
    [arrived],
  )
  const artifactSpeech = useCallback(
    ({ id }: { readonly id: string }) => {
      const artifact = artifactMap.get(id)
      return artifact ? `${sourceDisplayLabel(artifact)} is ready` : ""
    },
    [artifactMap],
  )
  return (
    <>
      <Announcer items={arrived} textOf={messageSpeech} />
      <Announcer items={artifacts} textOf={artifactSpeech} />
    </>
  )
}
