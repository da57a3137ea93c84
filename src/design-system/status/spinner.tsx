import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"

const SIZES = { sm: "size-4", default: "size-6", lg: "size-8" }

export interface SpinnerProps extends ComponentProps<"span"> {
  readonly size?: keyof typeof SIZES | undefined
  /** What is being waited for, for assistive technology. Without one the spinner is decoration beside words that say it. */
  readonly label?: string | undefined
}

export const Spinner = ({ size = "default", label, className, ...props }: SpinnerProps) => (
  <span
    data-slot="spinner"
    className={cn("relative inline-flex shrink-0 text-muted-foreground", SIZES[size], className)}
    {...(label ? { role: "status", "aria-label": label } : { "aria-hidden": true })}
    {...props}
  >
    <Icon icon="ph:circle-notch" className="size-full animate-spin" />
    {label && <span className="sr-only">{label}</span>}
  </span>
)
