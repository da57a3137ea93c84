import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"

const TONES = {
  info: "text-info",
  success: "text-success",
  warning: "text-warning",
  destructive: "text-destructive",
}

export interface IconBadgeProps {
  readonly icon: string
  readonly tone: keyof typeof TONES
  readonly spin?: boolean | undefined
  readonly large?: boolean | undefined
}

export const IconBadge = ({ icon, tone, spin = false, large = false }: IconBadgeProps) => (
  <span
    className={cn(
      "grid shrink-0 place-items-center rounded-full bg-icon-plate",
      large ? "size-14" : "size-8",
      TONES[tone],
    )}
  >
    <Icon icon={icon} width={large ? 28 : 18} className={cn(spin && "animate-spin-slow")} />
  </span>
)
