import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { initialsFor } from "./initials.ts"

/** In any larger type, wide initials such as "MW" would touch the edge of the small one. */
const SIZES = { sm: "size-6 type-micro text-[0.625rem] tracking-tight", md: "size-8 type-helper" }

export interface InitialsAvatarProps extends Omit<ComponentProps<"span">, "children"> {
  readonly name?: string | null | undefined
  readonly email?: string | null | undefined
  readonly size?: keyof typeof SIZES | undefined
}

/** Decoration beside a name that is written out. */
export const InitialsAvatar = ({ name, email, size = "md", className, ...props }: InitialsAvatarProps) => (
  <span
    aria-hidden
    data-testid="initials-avatar"
    className={cn(
      "inline-flex shrink-0 items-center justify-center rounded-full bg-user-avatar text-background select-none",
      SIZES[size],
      className,
    )}
    {...props}
  >
    {initialsFor(name, email)}
  </span>
)
