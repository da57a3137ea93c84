import type { ReactNode } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { ActionRow } from "#web/library/lists/action-row.tsx"

interface Props {
  readonly name: string
  readonly onSelect: () => void
  readonly menu?: ReactNode
}

/** The agenda's row in a thread's list of artifacts. */
export const AgendaArtifactRow = ({ name, onSelect, menu }: Props) => (
  <ActionRow onOpen={onSelect} menu={menu}>
    <Icon icon="ph:list-bullets" aria-label="Agenda artifact" className="text-muted-foreground" />
    <span className="min-w-0 flex-1 py-1.5">
      <TruncatedText text={name} className="type-nav leading-5" />
    </span>
  </ActionRow>
)
