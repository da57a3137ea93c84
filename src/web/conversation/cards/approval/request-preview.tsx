/*
 * Shows the arguments of a call behind a button that starts closed and toggles on each press,
 * formatting them only while it is open.
 */
import type { Schema } from "effect"
import { useId, useState } from "react"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { formatRequestArguments } from "./format-request-arguments.ts"

/** A tool call's arguments. It is one button in both forms, so the focus stays on it when it opens. */
export const RequestPreview = ({ args }: { readonly args: Schema.Json }) => {
  // Kept in the component, so a remount closes the preview again.
  const [isExpanded, setExpanded] = useState(false)
  // Ties the button to the text it opens. aria-controls carries the id only while the text is
  // rendered, since it would otherwise name an element that doesn't exist.
  const id = useId()
  return (
    <button
      type="button"
      aria-expanded={isExpanded}
      aria-controls={isExpanded ? id : undefined}
      className={cn(
        "flex flex-col gap-1 rounded border px-2 py-0.5 text-start type-micro font-mono leading-5 transition-colors",
        isExpanded
          ? "w-full border-border-subtle bg-muted pt-1 pb-2"
          : "w-fit border-transparent bg-icon-plate hover:bg-plate-hover",
        FOCUS_RING,
      )}
      onClick={() => setExpanded(!isExpanded)}
    >
      <span className="flex items-center gap-1.5 text-muted-foreground">
        <Icon icon="ph:caret-right" width={12} className={cn("transition-transform", isExpanded && "rotate-90")} />
        Request
      </span>
      {isExpanded && (
        <pre id={id} className="wrap-anywhere whitespace-pre-wrap">
          {formatRequestArguments(args)}
        </pre>
      )}
    </button>
  )
}
