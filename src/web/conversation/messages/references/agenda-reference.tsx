import { formatArtifactDate } from "#web/library/artifacts/artifact-labels.ts"
import { ReferenceCard } from "#web/library/cards/reference-card.tsx"
import { RemovedArtifactNotice } from "#web/library/cards/removed-artifact-notice.tsx"
import { AGENDA } from "#web/library/cards/shown-beside.ts"
import { REPLY_WIDTH } from "../message-classes.ts"

interface AgendaReferenceProps {
  /** The agenda's title when the message was written. */
  readonly title: string
  /** Its name now, if it is the thread's current agenda. */
  readonly name: string | null | undefined
  readonly isStale: boolean
  readonly createdAt: string | undefined
  readonly onClick: (() => void) | undefined
}

export const AgendaReference = ({ title, name, isStale, createdAt, onClick }: AgendaReferenceProps) => (
  <div className={REPLY_WIDTH}>
    {isStale ? (
      <RemovedArtifactNotice title={`Agenda — ${title.trim() || "Meeting"}`} />
    ) : (
      <ReferenceCard
        icon="ph:list-bullets"
        title={name || "Agenda"}
        subtitle={createdAt ? formatArtifactDate(createdAt) : null}
        aria-label={`Open ${name || "Agenda"}`}
        opens={AGENDA}
        onClick={() => onClick?.()}
      />
    )}
  </div>
)
