import { Slot } from "radix-ui/slot"
import { Children, type ComponentProps } from "react"
import { wrapTexts } from "../content/wrap-texts.tsx"
import { cn } from "../styles/cn.ts"
import { FOCUS_RING, FOCUS_RING_INSET, LINK_UNDERLINE, SECONDARY_OUTLINE_SURFACE } from "../styles/shared-classes.ts"
import { useFocusAfterDisabled } from "./use-focus-after-disabled.ts"

const BASE = [
  "inline-flex items-center justify-center gap-2 border border-transparent type-button whitespace-nowrap transition-colors select-none",
  "disabled:pointer-events-none disabled:opacity-45",
  "[&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([width],[class*=size-])]:size-4",
  FOCUS_RING,
]

const VARIANTS = {
  default: "bg-primary text-primary-foreground forced-color-adjust-none hover:animate-give hover:bg-primary-hover",
  destructive: "border-destructive-border bg-transparent text-destructive hover:border-destructive",
  outline: [SECONDARY_OUTLINE_SURFACE, "text-foreground"],
  secondary: [SECONDARY_OUTLINE_SURFACE, "text-secondary-foreground"],
  ghost: "hover:bg-secondary hover:text-foreground",
  active: "bg-plate hover:bg-plate-hover",
  link: "group/link text-link",
}

const SIZES = {
  default: "h-8 rounded px-4 py-2",
  sm: "h-7 rounded px-3",
  lg: "h-12 rounded px-8",
  icon: "size-8 shrink-0 rounded-full",
  "icon-sm": ["size-6 shrink-0 rounded-full", FOCUS_RING_INSET],
}

export type ButtonVariant = keyof typeof VARIANTS
type ButtonSize = keyof typeof SIZES

interface ButtonLook {
  readonly variant?: ButtonVariant | undefined
  readonly size?: ButtonSize | undefined
  readonly className?: string | undefined
}

/** The classes of a button, for an element that only looks like one. */
export const buttonVariants = ({ variant = "default", size = "default", className }: ButtonLook = {}): string =>
  cn(
    BASE,
    VARIANTS[variant],
    SIZES[size],
    variant === "ghost" && (size === "icon" || size === "icon-sm") && "text-foreground",
    variant === "active" && size === "icon" && "text-foreground",
    className,
  )

export interface ButtonProps extends Omit<ComponentProps<"button">, "className">, ButtonLook {
  /** Applies the classes and attributes to the only child instead of rendering a button. */
  readonly asChild?: boolean | undefined
}

export const Button = ({ variant, size, asChild = false, className, children, ...props }: ButtonProps) => {
  useFocusAfterDisabled(props.disabled)
  const Root = asChild ? Slot : "button"
  const isLink = variant === "link"
  // A text that is always alone needs no element of its own.
  const isBare = asChild || (!isLink && Children.count(children) < 2)
  return (
    <Root className={buttonVariants({ variant, size, className })} {...props}>
      {isBare ? children : wrapTexts(children, isLink ? LINK_UNDERLINE : undefined)}
    </Root>
  )
}
