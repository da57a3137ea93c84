import { cn } from "#design-system/styles/cn.ts"
import type { LinkAction } from "#web/api/actions/action-records.ts"
import { TEXT_BUTTON } from "../card-parts.tsx"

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
          dir="auto"
          disabled={disabled}
          className={cn(TEXT_BUTTON, "text-link hover:text-foreground")}
          onClick={() => onLinkAction?.(link)}
        >
          {link.label}
        </button>
      ))}
    </div>
  )
