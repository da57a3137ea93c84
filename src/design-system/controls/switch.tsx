import * as Primitive from "radix-ui/switch"
import type { ComponentProps } from "react"
import { cn } from "../styles/cn.ts"
import { FOCUS_RING } from "../styles/shared-classes.ts"
import { useFocusAfterDisabled } from "./use-focus-after-disabled.ts"

export const Switch = ({ className, ...props }: ComponentProps<typeof Primitive.Root>) => {
  useFocusAfterDisabled(props.disabled)
  return (
    <Primitive.Root
      className={cn(
        "inline-flex h-5 w-9 shrink-0 items-center rounded-full border-2 border-transparent bg-switch-track-off transition-colors",
        "disabled:cursor-not-allowed disabled:opacity-45 aria-checked:bg-primary",
        FOCUS_RING,
        className,
      )}
      {...props}
    >
      <Primitive.Thumb className="size-4 rounded-full border border-control-border bg-switch-knob transition data-[state=checked]:translate-x-4 data-[state=checked]:border-transparent data-[state=checked]:bg-primary-foreground" />
    </Primitive.Root>
  )
}
Switch.displayName = "Switch"
