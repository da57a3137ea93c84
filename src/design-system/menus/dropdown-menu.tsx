import { Slot } from "radix-ui/slot"
import { type ComponentProps, createContext, type ReactNode, use, useId, useRef, useState } from "react"
import { cn } from "../styles/cn.ts"
import { DialogLayerContext } from "../dialogs/dialog-layer.ts"
import { openerOf } from "../dialogs/opener-of.ts"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Icon } from "../icons/icon.tsx"
import { useMergedRef } from "../hooks/use-merged-ref.ts"
import {
  composeHandlers,
  ExistingElement,
  type LayerProps,
  type TriggerProps,
  useEnclosing,
  useFocusLayerPrimitives,
  useLayer,
} from "./floating-layer.ts"
import { type FloatingPrimitives, loadedFloatingPrimitives } from "./use-floating-primitives.ts"
import { MENU_PANEL_CLASSES, MENU_ROW_CLASSES } from "./menu-classes.ts"
import { FADE_IN_OUT, FIELD_STATES, INPUT_BASE_CLASSES } from "../styles/shared-classes.ts"

type PartName =
  | "CheckboxItem"
  | "Content"
  | "Group"
  | "Item"
  | "Label"
  | "RadioGroup"
  | "RadioItem"
  | "Separator"
  | "Sub"
  | "SubContent"
  | "SubTrigger"
type PartProps<Name extends PartName> = ComponentProps<FloatingPrimitives["Menu"][Name]>

/** Aligns a row without an icon with those that have one. */
interface Inset {
  readonly inset?: boolean | undefined
}

const ORDINARY_ROW = [MENU_ROW_CLASSES, "focus:text-foreground [&>svg:not([class*=text-])]:text-muted-foreground"]

const focusFirstItem = (menu: HTMLElement): void =>
  menu.querySelector<HTMLElement>("[role^=menuitem]:not([data-disabled])")?.focus({ preventScroll: true })

const usePanelClasses = (className: string | undefined): string =>
  cn(
    MENU_PANEL_CLASSES,
    FADE_IN_OUT,
    "max-h-(--radix-dropdown-menu-content-available-height) overflow-x-hidden overflow-y-auto",
    use(DialogLayerContext) === "dialog" ? "z-dialog-menu" : "z-dropdown",
    className,
  )

interface DropdownMenuProps extends LayerProps {
  readonly modal?: boolean | undefined
}

const useMenu = ({ modal = true, ...props }: DropdownMenuProps) => {
  const [isOpeningByKey, setOpeningByKey] = useState(false)
  return { ...useLayer(props), modal, triggerId: useId(), isOpeningByKey, setOpeningByKey }
}

const MenuContext = createContext<ReturnType<typeof useMenu> | null>(null)

export const DropdownMenu = (props: DropdownMenuProps) => {
  const menu = useMenu(props)
  return <MenuContext value={menu}>{props.children}</MenuContext>
}

export const DropdownMenuTrigger = ({ asChild, ref, ...props }: TriggerProps) => {
  const { isOpen, setOpen, setTrigger, triggerId, contentId, setOpeningByKey } = useEnclosing(
    MenuContext,
    "DropdownMenu",
  )
  const Root = asChild ? Slot : "button"
  return (
    <Root
      type="button"
      id={triggerId}
      aria-haspopup="menu"
      aria-expanded={isOpen}
      aria-controls={isOpen ? contentId : undefined}
      data-state={isOpen ? "open" : "closed"}
      data-disabled={props.disabled ? "" : undefined}
      {...props}
      ref={useMergedRef(setTrigger, ref)}
      onPointerDown={composeHandlers(props.onPointerDown, (event) => {
        // Control with a click is a right click on macOS.
        if (props.disabled || event.button !== 0 || event.ctrlKey) return
        if (!isOpen) event.preventDefault() // The menu takes the focus, not the trigger.
        setOpeningByKey(false)
        setOpen(!isOpen)
      })}
      onKeyDown={composeHandlers(props.onKeyDown, (event) => {
        if (props.disabled || !["Enter", " ", "ArrowDown"].includes(event.key)) return
        event.preventDefault()
        setOpeningByKey(true)
        setOpen(event.key === "ArrowDown" || !isOpen)
      })}
    />
  )
}

export const DropdownMenuContent = ({ className, ...props }: PartProps<"Content">) => {
  const menu = useEnclosing(MenuContext, "DropdownMenu")
  const panelClasses = usePanelClasses(className)
  const lastUse = useRef<"pointer" | "key" | "elsewhere">("pointer")
  const Primitive = useFocusLayerPrimitives(menu)?.Menu
  if (!Primitive) return null
  return (
    <Primitive.Root open={menu.isOpen} onOpenChange={menu.setOpen} modal={menu.modal}>
      <Primitive.Trigger asChild>
        <ExistingElement element={menu.trigger} />
      </Primitive.Trigger>
      <Primitive.Portal>
        <Primitive.Content
          id={menu.contentId}
          aria-labelledby={menu.trigger?.id}
          sideOffset={4}
          collisionPadding={8}
          className={panelClasses}
          {...props}
          onFocus={composeHandlers(props.onFocus, ({ target, currentTarget }) => {
            // The primitive focuses the first item only if it was mounted when the key was pressed, and the first key
            // loads it.
            if (!menu.isOpeningByKey) return
            menu.setOpeningByKey(false)
            if (target === currentTarget) focusFirstItem(currentTarget)
          })}
          onKeyDownCapture={() => void (lastUse.current = "key")}
          onPointerDownCapture={() => void (lastUse.current = "pointer")}
          onInteractOutside={(event) => {
            props.onInteractOutside?.(event)
            if (!menu.modal) lastUse.current = "elsewhere"
          }}
          onCloseAutoFocus={(event) => {
            props.onCloseAutoFocus?.(event)
            // The primitive's own focus would leave a ring around the trigger, for a mouse too.
            const isFocusFree = !event.defaultPrevented && document.activeElement === document.body
            if (isFocusFree && lastUse.current === "pointer")
              menu.trigger?.focus({ focusVisible: false, preventScroll: true })
            lastUse.current = "pointer"
          }}
        />
      </Primitive.Portal>
    </Primitive.Root>
  )
}

export const DropdownMenuGroup = (props: PartProps<"Group">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return <Primitive.Group {...props} />
}

export const DropdownMenuRadioGroup = (props: PartProps<"RadioGroup">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return <Primitive.RadioGroup {...props} />
}

export const DropdownMenuSub = (props: PartProps<"Sub">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return <Primitive.Sub {...props} />
}

/** On a phone a submenu may fit on neither side of its menu. It then overlaps the menu by the missing width. */
const KEEP_IN_VIEWPORT =
  "max-w-[calc(100vw-1rem)] [--lack:max(0px,100%-var(--radix-dropdown-menu-content-available-width))] data-[side=left]:translate-x-(--lack) data-[side=right]:-translate-x-(--lack)"

export const DropdownMenuSubContent = ({ className, ...props }: PartProps<"SubContent">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.Portal>
      <Primitive.SubContent
        sideOffset={4}
        alignOffset={-5}
        collisionPadding={8}
        className={usePanelClasses(cn(KEEP_IN_VIEWPORT, className))}
        {...props}
      />
    </Primitive.Portal>
  )
}

export interface DropdownMenuItemProps extends PartProps<"Item">, Inset {
  readonly destructive?: boolean | undefined
}

export const DropdownMenuItem = ({
  inset,
  destructive = false,
  className,
  onSelect,
  ...props
}: DropdownMenuItemProps) => {
  const { isOpen } = useEnclosing(MenuContext, "DropdownMenu")
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.Item
      className={cn(destructive ? [MENU_ROW_CLASSES, "text-destructive"] : ORDINARY_ROW, inset && "pl-8", className)}
      // The second click of a double click still hits the item, while the menu fades out.
      onSelect={isOpen ? onSelect : undefined}
      {...props}
    />
  )
}

export const DropdownMenuRadioItem = ({ className, children, ...props }: PartProps<"RadioItem">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.RadioItem
      className={cn(
        ORDINARY_ROW,
        "pr-8 aria-checked:bg-selected aria-checked:font-medium aria-checked:text-foreground aria-checked:focus:bg-plate-hover",
        className,
      )}
      {...props}
    >
      {children}
      <Primitive.ItemIndicator className="absolute right-2">
        <Icon icon="ph:check" />
      </Primitive.ItemIndicator>
    </Primitive.RadioItem>
  )
}

/** One of several choices. The menu stays open for the next. */
export const DropdownMenuCheckboxItem = ({ className, children, ...props }: PartProps<"CheckboxItem">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.CheckboxItem
      className={cn(ORDINARY_ROW, "pr-8 aria-checked:font-medium", className)}
      onSelect={(event) => event.preventDefault()}
      {...props}
    >
      {children}
      <Primitive.ItemIndicator className="absolute right-2">
        <Icon icon="ph:check" />
      </Primitive.ItemIndicator>
    </Primitive.CheckboxItem>
  )
}

export const DropdownMenuSubTrigger = ({ inset, className, children, ...props }: PartProps<"SubTrigger"> & Inset) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.SubTrigger
      className={cn(ORDINARY_ROW, "data-[state=open]:bg-menu-highlight", inset && "pl-8", className)}
      {...props}
    >
      {children}
      <Icon icon="ph:caret-right" width={18} className="-my-px -mr-0.5 ml-auto" />
    </Primitive.SubTrigger>
  )
}

export const DropdownMenuSeparator = ({ className, ...props }: PartProps<"Separator">) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return <Primitive.Separator className={cn("-mx-1 my-1 h-px bg-border", className)} {...props} />
}

export const DropdownMenuLabel = ({ inset, className, ...props }: PartProps<"Label"> & Inset) => {
  const Primitive = loadedFloatingPrimitives().Menu
  return (
    <Primitive.Label
      className={cn("px-2 py-1.5 type-micro text-muted-foreground", inset && "pl-8", className)}
      {...props}
    />
  )
}

export interface DropdownMenuFieldTriggerProps extends TriggerProps {
  readonly placeholder?: ReactNode
}

/** A trigger that looks like a form field and shows the chosen value. It is read as its label, then that value. */
export const DropdownMenuFieldTrigger = ({
  placeholder,
  "aria-labelledby": labelId,
  className,
  children,
  ...props
}: DropdownMenuFieldTriggerProps) => {
  const valueId = useId()
  const hasValue = hasDisplayContent(children)
  return (
    <DropdownMenuTrigger
      aria-labelledby={labelId && `${labelId} ${valueId}`}
      className={cn(INPUT_BASE_CLASSES, FIELD_STATES, "flex items-center gap-2 text-start", className)}
      {...props}
    >
      <span id={valueId} className={cn("min-w-0 flex-1 truncate", !hasValue && "text-muted-foreground")}>
        {hasValue ? children : placeholder}
      </span>
      <Icon icon="ph:caret-down" className="text-muted-foreground" />
    </DropdownMenuTrigger>
  )
}

/** For an item's action that moves the focus or opens a dialog, which the closing menu would otherwise undo. */
export const runAfterMenuCloses = (action: () => void) => (): void => {
  const trigger = openerOf(document.activeElement)
  setTimeout(() => {
    // With reduced motion the menu is gone by now but hasn't returned the focus, and a dialog would find no opener.
    if (document.activeElement === document.body && trigger instanceof HTMLElement) trigger.focus()
    action()
  }, 0)
}
