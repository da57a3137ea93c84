import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { OrvoLogo } from "./orvo-logo.tsx"

export interface WordmarkProps extends ComponentProps<"span"> {
  readonly label: string
}

/** The word and the mark form one image, with the label as its accessible name. */
export const Wordmark = ({ label, className, ...props }: WordmarkProps) => (
  <span
    // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the picture is made of text and a drawing
    role="img"
    aria-label={label}
    className={cn(
      "inline-flex items-baseline gap-[0.14em] font-display text-[28px]/none font-medium tracking-[-0.02em] text-foreground",
      className,
    )}
    {...props}
  >
    <span aria-hidden>Orvo</span>
    <OrvoLogo className="translate-y-[0.074em]" />
  </span>
)
