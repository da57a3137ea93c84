/*
 * Shows an attachment as a small labelled chip with an optional icon, note and remove button. The
 * status decides the icon, the colours and what assistive technology is told. The chip keeps no
 * state: removal is only reported through `onRemove`, and the parent must stop rendering the chip.
 */
import type { ComponentProps, MouseEvent, ReactNode } from "react"
import { Button } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { hasDisplayContent } from "./has-display-content.ts"
import { Icon } from "../icons/icon.tsx"

type AttachmentStatus = "default" | "uploading" | "error"

interface AttachmentChipIconProps {
  readonly status: AttachmentStatus
  /** An icon's name. */
  readonly icon?: string | undefined
}

/**
 * The status wins over `icon`: during an upload or after an error, the caller's icon isn't shown.
 */
export const AttachmentChipIcon = ({ status, icon }: AttachmentChipIconProps) => {
  if (status === "uploading")
    return <Icon icon="ph:circle-notch" width={14} className="animate-spin text-muted-foreground" />
  if (status === "error") return <Icon icon="ph:x-circle" width={14} />
  return icon ? <Icon icon={icon} width={14} className="text-muted-foreground" /> : null
}

export interface AttachmentChipProps extends Omit<ComponentProps<"span">, "children"> {
  readonly label: string
  /** An icon's name. */
  readonly icon?: string | undefined
  readonly note?: ReactNode
  readonly status?: AttachmentStatus | undefined
  /**
   * Affects only the remove button; the chip itself looks the same.
   */
  readonly disabled?: boolean | undefined
  /**
   * Without it there is no button, and the chip gets more padding in its place.
   */
  readonly onRemove?: (() => void) | undefined
  readonly removeLabel?: string | undefined
  /** Removing leaves the focus where it is, so that the composer keeps its caret. */
  readonly keepFieldFocus?: boolean | undefined
}

/**
 * `props` are spread after the chip's own attributes, so a caller's `data-status` or `aria-busy`
 * replaces them, while `className` is merged. `keepFieldFocus` cancels the button's mousedown,
 * whose default action would move the focus; the click still arrives.
 */
export const AttachmentChip = ({
  label,
  icon,
  note,
  status = "default",
  disabled = false,
  onRemove,
  removeLabel = `Remove ${label}`,
  keepFieldFocus = false,
  className,
  ...props
}: AttachmentChipProps) => {
  const isError = status === "error"
  const remove = (event: MouseEvent) => {
    // Keeps the click from also triggering a handler on the chip or on an element around it.
    event.stopPropagation()
    onRemove?.()
  }
  return (
    <span
      data-status={status}
      aria-busy={status === "uploading" || undefined}
      className={cn(
        "relative inline-flex max-w-full items-center gap-1.5 rounded border pl-2.5 type-badge",
        isError ? "border-destructive-border text-destructive" : "border-border text-foreground",
        onRemove ? "py-0.5 pr-0.5" : "py-1.5 pr-2.5",
        className,
      )}
      {...props}
    >
      <AttachmentChipIcon status={status} icon={icon} />
      {isError && <span className="sr-only">Error:</span>}
      {/* In a live region, a new note is read out with the label. */}
      <span aria-atomic className="flex min-w-0 items-center gap-1.5">
        <span className="max-w-50 truncate">{label}</span>
        {hasDisplayContent(note) && (
          <span className={cn("max-w-50 truncate", !isError && "text-muted-foreground")}>{note}</span>
        )}
      </span>
      {onRemove && (
        <Button
          type="button"
          variant="ghost"
          size="icon-sm"
          aria-label={removeLabel}
          disabled={disabled}
          onMouseDown={(event) => keepFieldFocus && event.preventDefault()}
          onClick={remove}
        >
          <Icon icon="ph:x" width={14} />
        </Button>
      )}
    </span>
  )
}
