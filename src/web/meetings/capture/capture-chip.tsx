import type { ComponentProps } from "react"
import { START_REQUESTED_LABEL } from "#contract/capture/requested-start-texts.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"

export type CaptureVariant = "default" | "calendarRow"

export const captureChipClasses = (variant: CaptureVariant): string =>
  cn(
    "inline-flex h-8 shrink-0 items-center border border-border type-button whitespace-nowrap text-foreground",
    variant === "calendarRow" ? "rounded-full" : "rounded",
  )

interface StatusProps extends ComponentProps<"output"> {
  readonly "aria-label": string
  readonly variant: CaptureVariant
}

export const TransitionalStatus = ({ variant, className, children, ...props }: StatusProps) => (
  <output className={cn(captureChipClasses(variant), "gap-2 px-3", className)} {...props}>
    <Spinner size="sm" />
    {children}
  </output>
)

/** In the place of the button or hint with which the user has asked Orvo to transcribe a call that hasn't begun. */
export const RequestedStatus = ({ className, variant }: Pick<StatusProps, "className" | "variant">) => (
  <output className={cn(captureChipClasses(variant), "gap-2 px-3 text-muted-foreground", className)}>
    <Icon icon="ph:waveform" />
    {START_REQUESTED_LABEL}
  </output>
)

export const RemovingStatus = ({ variant }: { readonly variant: CaptureVariant }) => (
  <TransitionalStatus aria-label="Removing…" variant={variant} className="text-muted-foreground">
    Removing...
  </TransitionalStatus>
)
