import type { ComponentProps } from "react"
import { wrapTexts } from "../content/wrap-texts.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"

const QUIET = "bg-icon-plate text-secondary-foreground"

const VARIANTS = {
  default: "bg-primary text-primary-foreground forced-color-adjust-none",
  secondary: QUIET,
  destructive: "border-destructive-border text-destructive",
  outline: "border-border text-foreground",
  informational: QUIET,
  success: QUIET,
  warning: QUIET,
}

type BadgeVariant = keyof typeof VARIANTS

const STATUS_ICON: Partial<Record<BadgeVariant, { readonly icon: string; readonly className: string }>> = {
  informational: { icon: "ph:info", className: "text-info" },
  success: { icon: "ph:check-circle", className: "text-success" },
  warning: { icon: "ph:warning", className: "text-warning" },
}

interface BadgeLook {
  readonly variant?: BadgeVariant | undefined
  readonly className?: string | undefined
}

export const badgeVariants = ({ variant = "default", className }: BadgeLook = {}): string =>
  cn(
    "inline-flex items-center justify-center gap-1.5 rounded border border-transparent px-2 py-0.5 type-badge whitespace-nowrap transition-colors",
    VARIANTS[variant],
    className,
  )

export const Badge = ({ variant = "default", className, children, ...props }: ComponentProps<"span"> & BadgeLook) => {
  const status = STATUS_ICON[variant]
  return (
    <span data-variant={variant} className={badgeVariants({ variant, className })} {...props}>
      {status && <Icon {...status} width={14} data-testid="badge-status-icon" />}
      {wrapTexts(children)}
    </span>
  )
}
