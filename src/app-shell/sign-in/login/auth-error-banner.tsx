import { Button } from "#design-system/controls/button.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { asksToVerify } from "../denial-copy.ts"

const VARIANTS = {
  error: { icon: "ph:x-circle", iconColour: "text-destructive", border: "border-destructive-border" },
  warning: { icon: "ph:warning", iconColour: "text-warning", border: "border-border" },
} as const

type Variant = keyof typeof VARIANTS

/** An e-mail address that must still be verified is a next step for the user, not a failure. */
export const authErrorVariant = (text: string | null): Variant => (asksToVerify(text) ? "warning" : "error")

interface Props {
  readonly error: string | null
  readonly variant: Variant
  readonly onDismiss?: () => void
}

export const AuthErrorBanner = ({ error, variant, onDismiss }: Props) => {
  if (error === null) return null
  const { border, icon, iconColour } = VARIANTS[variant]
  return (
    <div role="alert" className={cn("flex items-start gap-3 rounded border p-3 text-left", border)}>
      <Icon icon={icon} width={18} className={cn("mt-px shrink-0", iconColour)} />
      <p className="type-helper min-w-0 flex-1 text-pretty wrap-anywhere">{error}</p>
      {onDismiss && (
        <Button variant="ghost" size="icon-sm" className="-m-0.5" aria-label={`Dismiss ${variant}`} onClick={onDismiss}>
          <Icon icon="ph:x" />
        </Button>
      )}
    </div>
  )
}
