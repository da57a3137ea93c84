import { type ReactNode, useEffect, useId, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { FLOATING_SURFACE } from "#design-system/styles/shared-classes.ts"
import { IconBadge, type IconBadgeProps } from "./icon-badge.tsx"

export interface FloatingNoticeProps extends Omit<IconBadgeProps, "large"> {
  readonly ariaLabel: string
  readonly heading: string
  readonly description: string
  /** Asks for a decision, and takes the focus from anything but a text field. */
  readonly actionable?: boolean | undefined
  /** For a condition that lasts. Shown at the top of the window. */
  readonly persistent?: boolean | undefined
  /** Its buttons. */
  readonly children?: ReactNode
}

const isTyping = (): boolean => document.activeElement?.matches("input, textarea, [contenteditable]") ?? false

export const FloatingNotice = ({
  ariaLabel,
  heading,
  description,
  actionable = false,
  persistent = false,
  children,
  ...badge
}: FloatingNoticeProps) => {
  const card = useRef<HTMLDivElement>(null)
  const descriptionId = useId()
  useEffect(() => {
    if (actionable && !isTyping()) card.current?.focus()
  }, [actionable])

  const role = persistent ? "alert" : actionable ? "alertdialog" : "status"
  return (
    <div
      ref={card}
      role={role}
      aria-label={ariaLabel}
      aria-live={role === "status" ? "polite" : undefined}
      {...(actionable && { "aria-describedby": descriptionId, tabIndex: -1 })}
      className={cn(
        "fixed z-dropdown flex max-w-[min(24rem,100%-2rem)] animate-fade-in gap-3 shadow-menu outline-hidden",
        FLOATING_SURFACE,
        // What stays must cover as little of the screen as it can, and let clicks through to the controls beneath.
        persistent
          ? "pointer-events-none inset-x-0 top-1.5 mx-auto w-fit items-center py-1.5 pr-4 pl-2.5"
          : "above-composer right-4 my-4 w-96 p-4",
      )}
    >
      <IconBadge {...badge} />
      <div className="min-w-0 flex-1 wrap-anywhere">
        <p className="type-button text-foreground">{heading}</p>
        <p id={descriptionId} className={cn("type-helper text-pretty text-muted-foreground", !persistent && "mt-1")}>
          {description}
        </p>
        {children && <div className="pointer-events-auto mt-3 flex justify-end gap-2">{children}</div>}
      </div>
    </div>
  )
}
