import { Slot } from "radix-ui/slot"
import {
  type ComponentProps,
  createContext,
  type FocusEvent,
  type PointerEvent,
  use,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react"
import { describedBy } from "../fields/field-note.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"
import { cn } from "../styles/cn.ts"
import { FADE_IN_OUT, FLOATING_SURFACE } from "../styles/shared-classes.ts"
import {
  composeHandlers,
  ExistingElement,
  type LayerProps,
  type TriggerProps,
  useEnclosing,
  useLayer,
} from "./floating-layer.ts"
import { TooltipGroupContext } from "./tooltip-provider.tsx"
import { type FloatingPrimitives, useFloatingPrimitives } from "./use-floating-primitives.ts"

/** Dispatched on the document by every tooltip that opens, so that the others close. */
export const TOOLTIP_OPEN_EVENT = "tooltip.open"

export interface TooltipProps extends LayerProps {
  /** Milliseconds that the pointer rests on the trigger before the tooltip opens; by default the provider's. */
  readonly delayDuration?: number | undefined
}

const useTooltip = ({ delayDuration, ...props }: TooltipProps) => {
  const group = use(TooltipGroupContext)
  const layer = useLayer(props)
  const { isOpen, setOpen, contentId } = layer
  const [isWaiting, setWaiting] = useState(false)
  const [wasDelayed, setDelayed] = useState(false)
  const isHovered = useRef(false)
  const isPressed = useRef(false)

  const show = (afterDelay = false) => {
    setWaiting(false)
    if (isOpen) return
    setDelayed(afterDelay)
    document.dispatchEvent(new CustomEvent(TOOLTIP_OPEN_EVENT))
    setOpen(true)
  }
  const hide = () => {
    setWaiting(false)
    group.endTransit(contentId)
    setOpen(false)
  }
  const primitives = useFloatingPrimitives(isOpen, hide)

  const onPointerMove = ({ pointerType }: PointerEvent) => {
    if (pointerType === "touch") return
    group.endTransit(contentId)
    if (isHovered.current || group.isInTransit()) return
    isHovered.current = true
    if (group.skipsDelay()) show()
    else setWaiting(true)
  }
  const onPointerLeave = () => {
    isHovered.current = false
    setWaiting(false)
    // The pointer may be on its way to the content; the primitive closes the tooltip if it goes elsewhere.
    if (isOpen && primitives) group.startTransit(contentId)
    else hide()
  }
  const onPointerDown = () => {
    if (isOpen) hide()
    isPressed.current = true
    document.addEventListener("pointerup", () => (isPressed.current = false), { once: true })
  }
  // A dialog that was closed by mouse gives the focus back to its trigger, where a tooltip would stay until the next click.
  const onFocus = ({ currentTarget }: FocusEvent<HTMLElement>) => {
    if (!isPressed.current && currentTarget.matches(":focus-visible")) show()
  }

  const showAfterDelay = useEffectEvent(() => show(true))
  const delay = delayDuration ?? group.delay
  useEffect(() => {
    if (!isWaiting) return
    const timer = setTimeout(() => showAfterDelay(), delay)
    return () => clearTimeout(timer)
  }, [isWaiting, delay])

  useEffect(() => (isOpen ? group.trackOpen(contentId) : undefined), [isOpen, group, contentId])

  const state = !isOpen ? "closed" : wasDelayed ? "delayed-open" : "instant-open"
  return { ...layer, primitives, state, hide, onPointerMove, onPointerLeave, onPointerDown, onFocus }
}

const TooltipContext = createContext<ReturnType<typeof useTooltip> | null>(null)

export const Tooltip = (props: TooltipProps) => {
  const tooltip = useTooltip(props)
  return <TooltipContext value={tooltip}>{props.children}</TooltipContext>
}

export const TooltipTrigger = ({ asChild, ref, ...props }: TriggerProps) => {
  const tooltip = useEnclosing(TooltipContext, "Tooltip")
  const Root = asChild ? Slot : "button"
  return (
    <Root
      data-state={tooltip.state}
      {...props}
      ref={useMergedRef(tooltip.setTrigger, ref)}
      aria-describedby={describedBy(
        props["aria-describedby"],
        tooltip.isOpen && tooltip.primitives && tooltip.contentId,
      )}
      onPointerMove={composeHandlers(props.onPointerMove, tooltip.onPointerMove)}
      onPointerLeave={composeHandlers(props.onPointerLeave, tooltip.onPointerLeave)}
      onPointerDown={composeHandlers(props.onPointerDown, tooltip.onPointerDown)}
      onFocus={composeHandlers(props.onFocus, tooltip.onFocus)}
      onBlur={composeHandlers(props.onBlur, tooltip.hide)}
      onClick={composeHandlers(props.onClick, tooltip.hide)}
    />
  )
}

export const TooltipContent = ({
  className,
  ...props
}: Omit<ComponentProps<FloatingPrimitives["Tooltip"]["Content"]>, "id">) => {
  const { primitives, isOpen, hide, trigger, contentId, state } = useEnclosing(TooltipContext, "Tooltip")
  if (!primitives) return null
  const Primitive = primitives.Tooltip
  return (
    <Primitive.Provider>
      <Primitive.Root open={isOpen} onOpenChange={hide}>
        <Primitive.Trigger asChild>
          <ExistingElement element={trigger} />
        </Primitive.Trigger>
        <Primitive.Portal>
          <Primitive.Content
            id={contentId}
            data-state={state}
            sideOffset={6}
            collisionPadding={8}
            className={cn(
              "z-tooltip max-w-xs px-2 py-1 type-compact shadow-menu",
              FLOATING_SURFACE,
              FADE_IN_OUT,
              className,
            )}
            {...props}
          />
        </Primitive.Portal>
      </Primitive.Root>
    </Primitive.Provider>
  )
}
