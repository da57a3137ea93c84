import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import type { LinkAction } from "#web/api/actions/action-records.ts"

export const TEXT_BUTTON = cn(
  "rounded py-0.5 text-start type-helper underline underline-offset-2 transition-colors",
  "disabled:pointer-events-none disabled:opacity-45",
  FOCUS_RING,
)

export interface LinkActionListProps {
  readonly links?: ReadonlyArray<LinkAction> | undefined
  readonly onLinkAction?: ((link: LinkAction) => void) | undefined
  readonly disabled?: boolean | undefined
}

export const LinkActionList = ({ links, onLinkAction, disabled }: LinkActionListProps) =>
  links !== undefined &&
  links.length > 0 && (
    <div className="flex flex-wrap gap-x-4 gap-y-1">
      {links.map((link) => (
        <button
          key={`${link.targetKind}:${link.targetValue}:${link.label}`}
          type="button"
          disabled={disabled}
          className={cn(TEXT_BUTTON, "text-link hover:text-foreground")}
          onClick={() => onLinkAction?.(link)}
        >
          {link.label}
        </button>
      ))}
    </div>
  )
