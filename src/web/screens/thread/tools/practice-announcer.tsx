import { useMemo } from "react"
import { Announcer } from "#design-system/status/announcer.tsx"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"

const checkedOff = ({ text }: { readonly text: string }) => `Checked off: ${text}`

/** Reads out the agenda's progress in a practice call. Key it by the thread. */
export const PracticeAnnouncer = ({ agenda }: { readonly agenda: MeetingAgenda | null }) => {
  const covered = useMemo(
    () => agenda && agenda.topics.flatMap((topic) => [topic, ...topic.items]).filter((item) => item.covered),
    [agenda],
  )
  return <Announcer data-testid="practice-announcer" items={covered} textOf={checkedOff} />
}
