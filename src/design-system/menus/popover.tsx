import { Slot } from "radix-ui/slot"
import { type ComponentProps, createContext, useState } from "react"
import { useMergedRef } from "../hooks/use-merged-ref.ts"
import { cn } from "../styles/cn.ts"
import { FADE_IN_OUT, FLOATING_SURFACE } from "../styles/shared-classes.ts"
import {
  composeHandlers,
  ExistingElement,
  type LayerProps,
  type TriggerProps,
  useEnclosing,
  useFocusLayerPrimitives,
  useLayer,
} from "./floating-layer.ts"
import type { FloatingPrimitives } from "./use-floating-primitives.ts"

interface PopoverProps extends LayerProps {
  readonly modal?: boolean | undefined
}

const usePopover = ({ modal = false, ...props }: PopoverProps) => {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  return { ...useLayer(props), modal, anchor, setAnchor }
}

const PopoverContext = createContext<ReturnType<typeof usePopover> | null>(null)

export const Popover = (props: PopoverProps) => {
  const popover = usePopover(props)
  return <PopoverContext value={popover}>{props.children}</PopoverContext>
}

export const PopoverTrigger = ({ asChild, ref, ...props }: TriggerProps) => {
  const { isOpen, setOpen, setTrigger, contentId } = useEnclosing(PopoverContext, "Popover")
  const Root = asChild ? Slot : "button"
  return (
    <Root
      type="button"
      aria-haspopup="dialog"
      aria-expanded={isOpen}
      aria-controls={isOpen ? contentId : undefined}
      data-state={isOpen ? "open" : "closed"}
      {...props}
      ref={useMergedRef(setTrigger, ref)}
      onClick={composeHandlers(props.onClick, () => setOpen(!isOpen))}
    />
  )
}

export const PopoverAnchor = ({ asChild, ref, ...props }: ComponentProps<"div"> & { readonly asChild?: boolean }) => {
  const { setAnchor } = useEnclosing(PopoverContext, "Popover")
  const Root = asChild ? Slot : "div"
  return <Root {...props} ref={useMergedRef(setAnchor, ref)} />
}

/** Inside a dialog the caller adds the class `z-dialog-menu`; the caller also gives the inner spacing. */
export const PopoverContent = ({ className, ...props }: ComponentProps<FloatingPrimitives["Popover"]["Content"]>) => {
  const popover = useEnclosing(PopoverContext, "Popover")
  const Primitive = useFocusLayerPrimitives(popover)?.Popover
  if (!Primitive) return null
  return (
    <Primitive.Root open={popover.isOpen} onOpenChange={popover.setOpen} modal={popover.modal}>
      <Primitive.Trigger asChild>
        <ExistingElement element={popover.trigger} />
      </Primitive.Trigger>
      {popover.anchor && (
        <Primitive.Anchor asChild>
          <ExistingElement element={popover.anchor} />
        </Primitive.Anchor>
      )}
      <Primitive.Portal>
        <Primitive.Content
          id={popover.contentId}
          sideOffset={8}
          collisionPadding={8}
          className={cn("z-dropdown shadow-menu outline-hidden", FLOATING_SURFACE, FADE_IN_OUT, className)}
          {...props}
        />
      </Primitive.Portal>
    </Primitive.Root>
  )
}
