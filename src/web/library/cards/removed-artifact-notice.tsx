import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"

const REMOVED = "This artifact was removed"

export interface RemovedArtifactNoticeProps {
  /** "removed" names nothing: the viewer may have lost access to the artifact, and with it to its title. */
  readonly reason?: "deleted" | "removed" | undefined
  readonly title?: string | undefined
  readonly className?: string | undefined
}

export const RemovedArtifactNotice = ({ reason, title = "Artifact", className }: RemovedArtifactNoticeProps) => (
  <div
    role="note"
    aria-label={reason === "removed" ? REMOVED : `${title} was deleted`}
    className={cn(
      "flex items-center gap-3 rounded border border-dashed border-border px-4 py-3 type-helper text-muted-foreground",
      className,
    )}
  >
    <Icon icon="ph:file-x" />
    {reason === "removed" ? (
      <p>{REMOVED}</p>
    ) : (
      <div className="min-w-0">
        <p className="truncate type-button leading-5 line-through">{title}</p>
        <p>This artifact was deleted</p>
      </div>
    )}
  </div>
)
