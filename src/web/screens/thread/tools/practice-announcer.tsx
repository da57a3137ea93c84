import { useEffect, useRef, useState } from "react"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"

const KEPT_ANNOUNCEMENTS = 20

interface Heard {
  readonly messageIds: ReadonlySet<string>
  /** The covered items' ids; null until there has been an agenda. */
  readonly coveredIds: ReadonlySet<string> | null
}

const itemsOf = (agenda: MeetingAgenda) => agenda.topics.flatMap((topic) => [topic, ...topic.items])

/** The texts to announce for what is new since `heard`. The first call announces nothing. */
const announcementsSince = (
  heard: Heard | null,
  messages: ReadonlyArray<DisplayMessage>,
  agenda: MeetingAgenda | null,
): { readonly heard: Heard; readonly texts: ReadonlyArray<string> } => {
  const covered = agenda && itemsOf(agenda).filter((item) => item.covered)
  const checkedOff = heard?.coveredIds ? (covered ?? []).filter(({ id }) => !heard.coveredIds?.has(id)) : []
  const replies = heard
    ? messages.filter(({ content, id, role }) => role === "assistant" && content.trim() && !heard.messageIds.has(id))
    : []
  return {
    heard: {
      messageIds: new Set(messages.map(({ id }) => id)),
      coveredIds: covered ? new Set(covered.map(({ id }) => id)) : (heard?.coveredIds ?? null),
    },
    texts: [...checkedOff.map(({ text }) => `Checked off: ${text}`), ...replies.map(({ content }) => content)],
  }
}

interface Props {
  /** The stored ones. */
  readonly messages: ReadonlyArray<DisplayMessage>
  readonly messagesReady: boolean
  readonly agenda: MeetingAgenda | null
}

/** Reads out what a practice call adds to its thread, for someone who can't see it happen. Key it by the thread. */
export const PracticeAnnouncer = ({ agenda, messages, messagesReady }: Props) => {
  const heard = useRef<Heard>(null)
  const count = useRef(0)
  const [spoken, setSpoken] = useState<ReadonlyArray<{ readonly key: number; readonly text: string }>>([])
  useEffect(() => {
    if (!messagesReady) return
    const { heard: next, texts } = announcementsSince(heard.current, messages, agenda)
    heard.current = next
    if (texts.length === 0) return
    const added = texts.map((text) => ({ key: ++count.current, text }))
    // oxlint-disable-next-line react/set-state-in-effect -- it tells of a difference between two renders
    setSpoken((before) => [...before, ...added].slice(-KEPT_ANNOUNCEMENTS))
  }, [agenda, messages, messagesReady])

  return (
    <div data-testid="practice-announcer" aria-live="polite" aria-relevant="additions" className="sr-only">
      {spoken.map(({ key, text }) => (
        <p key={key}>{text}</p>
      ))}
    </div>
  )
}
