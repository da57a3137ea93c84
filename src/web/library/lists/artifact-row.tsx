import { useState } from "react"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { ArtifactListItem } from "#web/api/artifacts/artifact.ts"
import { CONTENT_KIND_LABELS, sourceDisplayLabel } from "#web/base/source-labels.ts"
import { ActionsMenu, RenameItem } from "../artifacts/actions-menu.tsx"
import { type ArtifactDialogKind, ArtifactDialogs, type ArtifactWrites } from "../artifacts/artifact-dialogs.tsx"
import { ARTIFACT_KIND_ICONS } from "../artifacts/artifact-labels.ts"
import type { ArtifactRemovalScope } from "../artifacts/removal-scope.ts"
import { ActionRow, RowTime } from "./action-row.tsx"

type ListedArtifact = Pick<ArtifactListItem, "createdAt" | "id" | "kind" | "label">

export const newestFirst = <Item extends ListedArtifact>(items: ReadonlyArray<Item>): ReadonlyArray<Item> =>
  items.toSorted((one, other) => Date.parse(other.createdAt) - Date.parse(one.createdAt))

interface ArtifactRowMenuProps {
  readonly label: string
  readonly onRename: () => void
  readonly onDelete: () => void
}

export const ArtifactRowMenu = ({ label, onRename, onDelete }: ArtifactRowMenuProps) => (
  <ActionsMenu label={label} place="row">
    <RenameItem onSelect={onRename} />
    <DeleteMenuItem onSelect={onDelete} />
  </ActionsMenu>
)

interface ArtifactRowProps extends ArtifactWrites {
  readonly artifact: ListedArtifact
  readonly secondLine?: string | null | undefined
  readonly scope: ArtifactRemovalScope
  /** Shows a spinner while the artifact is being opened. */
  readonly isResolving?: boolean | undefined
  readonly onOpen: () => void
}

/** The row owns its dialogs, so they close when it is removed. */
export const ArtifactRow = (props: ArtifactRowProps) => {
  const { artifact, isResolving = false, onDelete, onOpen, onRename, scope, secondLine } = props
  const [dialog, setDialog] = useState<ArtifactDialogKind | null>(null)
  const name = sourceDisplayLabel(artifact)
  return (
    <li>
      <ActionRow
        onOpen={onOpen}
        disabled={isResolving}
        menu={
          <ArtifactRowMenu
            label={`Options for ${name}`}
            onRename={() => setDialog("rename")}
            onDelete={() => setDialog("delete")}
          />
        }
      >
        {isResolving ? (
          <Spinner size="sm" />
        ) : (
          <Icon
            icon={ARTIFACT_KIND_ICONS[artifact.kind]}
            aria-label={`${CONTENT_KIND_LABELS[artifact.kind]} artifact`}
            className="text-muted-foreground"
          />
        )}
        <span className="min-w-0 flex-1 py-1.5">
          <TruncatedText text={name} className="type-nav leading-5" />
          {secondLine && <TruncatedText text={secondLine} side="bottom" className="type-micro text-muted-foreground" />}
        </span>
        <RowTime time={artifact.createdAt} />
      </ActionRow>
      <ArtifactDialogs
        open={dialog}
        onClose={() => setDialog(null)}
        name={name}
        scope={scope}
        onRename={(newName) => onRename(artifact.id, newName)}
        onDelete={() => onDelete(artifact.id)}
      />
    </li>
  )
}

/** Shown instead of an empty list. */
export const ListNote = ({ loading, children }: { readonly loading: boolean; readonly children: string }) => (
  <p className="px-2.5 py-1.5 type-helper text-muted-foreground">{loading ? "Loading artifacts…" : children}</p>
)
