import { type ComponentProps, type ComponentType, createContext } from "react"
import { buttonVariants } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"
import { useEnclosing } from "../menus/floating-layer.ts"
import type { FloatingPrimitives } from "../menus/use-floating-primitives.ts"
import { FADE_IN_OUT, FLOATING_SURFACE } from "../styles/shared-classes.ts"

const VARIANT_ICONS = {
  success: { icon: "ph:check-circle", className: "text-success" },
  error: { icon: "ph:x-circle", className: "text-destructive" },
  info: { icon: "ph:info", className: "text-info" },
}

const LAYOUTS = {
  inline: {
    frame: "p-4",
    icon: "h-8",
    content: "flex-wrap items-center gap-x-3 gap-y-2 min-h-8 *:data-[slot=toast-title]:flex-[1_1_10rem]",
  },
  stacked: { frame: "p-6", icon: "h-5", content: "flex-col items-start gap-1" },
}

const FOLLOWS_SWIPE =
  "data-[swipe=cancel]:translate-x-0 data-[swipe=cancel]:transition-transform data-[swipe=end]:translate-x-(--radix-toast-swipe-end-x) data-[swipe=move]:translate-x-(--radix-toast-swipe-move-x)"

export type ToastVariant = keyof typeof VARIANT_ICONS

type PartName = "Provider" | "Viewport" | "Root" | "Title" | "Description" | "Action" | "Close"
export type ToastPartProps<Name extends PartName> = ComponentProps<FloatingPrimitives["Toast"][Name]>
export type ToastParts = { readonly [Name in PartName]: ComponentType<ToastPartProps<Name>> }

/** The primitive, which the provider loads on demand. */
export const ToastPartsContext = createContext<ToastParts | null>(null)

const useToastParts = () => useEnclosing(ToastPartsContext, "a toast")

/** Clicks beside the toasts reach the page. */
export const TOAST_VIEWPORT_CLASSES =
  "pointer-events-none fixed top-0 right-0 z-toast flex w-full flex-col p-4 outline-hidden sm:above-composer md:max-w-[420px]"

export const ToastViewport = ({ className, ...props }: ToastPartProps<"Viewport">) => {
  const Parts = useToastParts()
  return <Parts.Viewport className={cn("outline-hidden", className)} {...props} />
}
ToastViewport.displayName = "ToastViewport"

export interface ToastProps extends ToastPartProps<"Root"> {
  readonly variant?: ToastVariant | undefined
  readonly layout?: keyof typeof LAYOUTS | undefined
}

export const Toast = ({ variant = "success", layout = "stacked", className, children, ...props }: ToastProps) => {
  const Parts = useToastParts()
  return (
    <Parts.Root
      data-variant={variant}
      data-layout={layout}
      className={cn(
        // Important, because the primitive takes the pointer from a toast that was there before a dialog opened.
        "group/toast pointer-events-auto! relative mt-2 flex gap-3 shadow-menu focus-visible:outline-2",
        FLOATING_SURFACE,
        FADE_IN_OUT,
        FOLLOWS_SWIPE,
        LAYOUTS[layout].frame,
        "pr-12",
        className,
      )}
      {...props}
    >
      <span className={cn("flex items-center", LAYOUTS[layout].icon)}>
        <Icon {...VARIANT_ICONS[variant]} width={18} />
      </span>
      <div className={cn("flex min-w-0 flex-1 wrap-anywhere", LAYOUTS[layout].content)}>{children}</div>
    </Parts.Root>
  )
}
Toast.displayName = "Toast"

export const ToastTitle = ({ className, ...props }: ToastPartProps<"Title">) => {
  const Parts = useToastParts()
  return <Parts.Title data-slot="toast-title" className={cn("type-title text-foreground", className)} {...props} />
}
ToastTitle.displayName = "ToastTitle"

export const ToastDescription = ({ className, ...props }: ToastPartProps<"Description">) => {
  const Parts = useToastParts()
  return <Parts.Description className={cn("type-helper text-pretty text-muted-foreground", className)} {...props} />
}
ToastDescription.displayName = "ToastDescription"

/** `altText` tells a screen reader what the action does. A click also closes the toast. */
export const ToastAction = ({ className, ...props }: ToastPartProps<"Action">) => {
  const Parts = useToastParts()
  return (
    <Parts.Action
      className={buttonVariants({ variant: "outline", className: cn("shrink-0 px-3", className) })}
      {...props}
    />
  )
}
ToastAction.displayName = "ToastAction"

export const ToastClose = ({ className, ...props }: ToastPartProps<"Close">) => {
  const Parts = useToastParts()
  return (
    <Parts.Close
      aria-label="Dismiss notification"
      toast-close=""
      className={buttonVariants({
        variant: "ghost",
        size: "icon",
        className: cn(
          "absolute top-4.5 right-2 text-muted-foreground transition",
          "opacity-0 group-hover/toast:opacity-100 focus-visible:opacity-100",
          // Always shown beside an action, which would otherwise seem to stop short of the edge.
          "group-data-[layout=inline]/toast:top-4 group-data-[layout=inline]/toast:opacity-100",
          className,
        ),
      })}
      {...props}
    >
      <Icon icon="ph:x" />
    </Parts.Close>
  )
}
ToastClose.displayName = "ToastClose"
