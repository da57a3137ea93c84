import * as Primitive from "radix-ui/dropdown-menu"
import { type ComponentProps, type ReactNode, use, useId } from "react"
import { cn } from "../styles/cn.ts"
import { DialogLayerContext } from "../dialogs/dialog-layer.ts"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Icon } from "../icons/icon.tsx"
import { MENU_PANEL_CLASSES, MENU_ROW_CLASSES } from "./menu-classes.ts"
import { FADE_IN_OUT, FIELD_STATES, INPUT_BASE_CLASSES } from "../styles/shared-classes.ts"

/** Lines a row without an icon up with those that have one. */
interface Inset {
  readonly inset?: boolean | undefined
}

const ORDINARY_ROW = [MENU_ROW_CLASSES, "focus:text-foreground [&>svg:not([class*=text-])]:text-muted-foreground"]

const usePanelClasses = (className: string | undefined): string =>
  cn(
    MENU_PANEL_CLASSES,
    FADE_IN_OUT,
    "max-h-(--radix-dropdown-menu-content-available-height) overflow-x-hidden overflow-y-auto",
    use(DialogLayerContext) === "dialog" ? "z-dialog-menu" : "z-dropdown",
    className,
  )

export const DropdownMenu = Primitive.Root
export const DropdownMenuTrigger = Primitive.Trigger
export const DropdownMenuGroup = Primitive.Group
export const DropdownMenuRadioGroup = Primitive.RadioGroup
export const DropdownMenuSub = Primitive.Sub

export const DropdownMenuContent = ({ className, ...props }: ComponentProps<typeof Primitive.Content>) => (
  <Primitive.Portal>
    <Primitive.Content sideOffset={4} collisionPadding={8} className={usePanelClasses(className)} {...props} />
  </Primitive.Portal>
)

export const DropdownMenuSubContent = ({ className, ...props }: ComponentProps<typeof Primitive.SubContent>) => (
  <Primitive.Portal>
    <Primitive.SubContent
      sideOffset={4}
      alignOffset={-5}
      collisionPadding={8}
      className={usePanelClasses(className)}
      {...props}
    />
  </Primitive.Portal>
)

export interface DropdownMenuItemProps extends ComponentProps<typeof Primitive.Item>, Inset {
  readonly destructive?: boolean | undefined
}

export const DropdownMenuItem = ({ inset, destructive = false, className, ...props }: DropdownMenuItemProps) => (
  <Primitive.Item
    className={cn(destructive ? [MENU_ROW_CLASSES, "text-destructive"] : ORDINARY_ROW, inset && "pl-8", className)}
    {...props}
  />
)

export const DropdownMenuRadioItem = ({
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.RadioItem>) => (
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

export const DropdownMenuSubTrigger = ({
  inset,
  className,
  children,
  ...props
}: ComponentProps<typeof Primitive.SubTrigger> & Inset) => (
  <Primitive.SubTrigger
    className={cn(ORDINARY_ROW, "data-[state=open]:bg-menu-highlight", inset && "pl-8", className)}
    {...props}
  >
    {children}
    <Icon icon="ph:caret-right" width={18} className="-my-px -mr-0.5 ml-auto" />
  </Primitive.SubTrigger>
)

export const DropdownMenuSeparator = ({ className, ...props }: ComponentProps<typeof Primitive.Separator>) => (
  <Primitive.Separator className={cn("-mx-1 my-1 h-px bg-border", className)} {...props} />
)

export const DropdownMenuLabel = ({ inset, className, ...props }: ComponentProps<typeof Primitive.Label> & Inset) => (
  <Primitive.Label
    className={cn("px-2 py-1.5 type-micro text-muted-foreground", inset && "pl-8", className)}
    {...props}
  />
)

export interface DropdownMenuFieldTriggerProps extends ComponentProps<typeof Primitive.Trigger> {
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
    <Primitive.Trigger
      aria-labelledby={labelId && `${labelId} ${valueId}`}
      className={cn(INPUT_BASE_CLASSES, FIELD_STATES, "flex items-center gap-2 text-start", className)}
      {...props}
    >
      <span id={valueId} className={cn("min-w-0 flex-1 truncate", !hasValue && "text-muted-foreground")}>
        {hasValue ? children : placeholder}
      </span>
      <Icon icon="ph:caret-down" className="text-muted-foreground" />
    </Primitive.Trigger>
  )
}

/** For an item's action that moves the focus or opens a dialog, which the closing menu would otherwise undo. */
export const runAfterMenuCloses = (action: () => void) => (): void => void setTimeout(action, 0)
