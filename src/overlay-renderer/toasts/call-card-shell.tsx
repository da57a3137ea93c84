import type { MouseEvent, ReactNode } from "react"
import { TOAST_CARD_AREA } from "#contract/overlay/overlay-measures.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import { DismissButton } from "./card-buttons.tsx"
import { ToastFrame } from "./toast-frame.tsx"

const CALL_CARD_WIDTH_PX = TOAST_CARD_AREA.width
export const CALL_CARD_ROW_HEIGHT_PX = 62

interface CallCardShellProps {
  readonly title: string
  readonly subtitle: string
  /** The minimum height of the area around the card. The card itself is always one row high. */
  readonly minHeight?: number | undefined
  readonly onCardClick?: (event: MouseEvent) => void
  readonly onDismiss: () => void
  /** The card's actions. */
  readonly children: ReactNode
}

/** The frame of call cards and notices. */
export const CallCardShell = ({ children, minHeight, onCardClick, onDismiss, subtitle, title }: CallCardShellProps) => (
  <ToastFrame width={CALL_CARD_WIDTH_PX} minHeight={minHeight}>
    <div
      data-toast-card
      role="presentation"
      className="flex items-center gap-3 rounded-large border bg-background px-4 py-3 shadow-dock select-none"
      style={{ height: CALL_CARD_ROW_HEIGHT_PX }}
      onClick={onCardClick}
    >
      <OrvoLogo label={PRODUCT_NAME} className="size-9" />
      <div className="flex min-w-0 flex-1 flex-col gap-0.5">
        <p className="truncate type-compact font-medium" title={title}>
          {title}
        </p>
        <p className="truncate type-micro text-muted-foreground empty:hidden" title={subtitle}>
          {subtitle}
        </p>
      </div>
      {children}
      <DismissButton onClick={onDismiss} />
    </div>
  </ToastFrame>
)
