import { type ComponentProps, useEffect, useEffectEvent } from "react"
import { cn } from "../styles/cn.ts"
import { FOCUS_RING_INSET } from "../styles/shared-classes.ts"

const EDGES = { left: "left-0 after:left-0", right: "right-0 after:right-0" }

export interface ResizeHandleProps extends Omit<ComponentProps<"div">, "children"> {
  readonly label: string
  readonly value: number
  readonly min: number
  readonly max: number
  readonly isDragging: boolean
  /** The edge of the nearest positioned ancestor on which the handle is placed. */
  readonly edge: keyof typeof EDGES
  /** For ending a drag: a handle that unmounts during a drag gets no pointer event for its end. */
  readonly onUnmount?: (() => void) | undefined
}

export const ResizeHandle = ({
  label,
  value,
  min,
  max,
  isDragging,
  edge,
  onUnmount,
  className,
  ...props
}: ResizeHandleProps) => {
  const reportUnmount = useEffectEvent(() => onUnmount?.())
  useEffect(() => () => reportUnmount(), [])
  return (
    <div
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- a rule can't be moved; this separator is a control
      role="separator"
      aria-orientation="vertical"
      aria-label={label}
      aria-valuenow={value}
      aria-valuemin={min}
      aria-valuemax={max}
      // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys move it
      tabIndex={0}
      className={cn(
        "absolute inset-y-0 z-20 w-2 cursor-col-resize touch-none select-none",
        "after:absolute after:inset-y-0 after:w-[1.5px] after:bg-primary after:opacity-0 after:transition-opacity hover:after:opacity-100 focus-visible:after:opacity-100",
        isDragging && "after:opacity-100",
        EDGES[edge],
        FOCUS_RING_INSET,
        className,
      )}
      {...props}
    />
  )
}
