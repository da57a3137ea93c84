import * as Primitive from "radix-ui/toast"
import type { ComponentProps } from "react"
import { buttonVariants } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"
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

/** Its margin lets the pointer through to the page. */
export const ToastViewport = ({ className, ...props }: ComponentProps<typeof Primitive.Viewport>) => (
  <Primitive.Viewport
    className={cn(
      "pointer-events-none fixed top-0 right-0 z-toast flex w-full flex-col p-4 outline-hidden sm:top-auto sm:bottom-0 md:max-w-[420px]",
      className,
    )}
    {...props}
  />
)
ToastViewport.displayName = "ToastViewport"

export interface ToastProps extends ComponentProps<typeof Primitive.Root> {
  readonly variant?: ToastVariant | undefined
  readonly layout?: keyof typeof LAYOUTS | undefined
}

export const Toast = ({ variant = "success", layout = "stacked", className, children, ...props }: ToastProps) => (
  <Primitive.Root
    data-variant={variant}
    data-layout={layout}
    className={cn(
      // Important, because the primitive takes the pointer from a toast that was there before a dialog opened.
      "group/toast pointer-events-auto! relative flex gap-3 shadow-menu focus-visible:outline-2",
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
  </Primitive.Root>
)
Toast.displayName = "Toast"

export const ToastTitle = ({ className, ...props }: ComponentProps<typeof Primitive.Title>) => (
  <Primitive.Title data-slot="toast-title" className={cn("type-title text-foreground", className)} {...props} />
)
ToastTitle.displayName = "ToastTitle"

export const ToastDescription = ({ className, ...props }: ComponentProps<typeof Primitive.Description>) => (
  <Primitive.Description className={cn("type-helper text-pretty text-muted-foreground", className)} {...props} />
)
ToastDescription.displayName = "ToastDescription"

/** `altText` tells a screen reader what the action does. A click also closes the toast. */
export const ToastAction = ({ className, ...props }: ComponentProps<typeof Primitive.Action>) => (
  <Primitive.Action
    className={buttonVariants({ variant: "outline", className: cn("shrink-0 px-3", className) })}
    {...props}
  />
)
ToastAction.displayName = "ToastAction"

export const ToastClose = ({ className, ...props }: ComponentProps<typeof Primitive.Close>) => (
  <Primitive.Close
    aria-label="Dismiss notification"
    toast-close=""
    className={buttonVariants({
      variant: "ghost",
      size: "icon",
      className: cn(
        "absolute top-4.5 right-2 text-muted-foreground transition group-data-[layout=inline]/toast:top-4",
        "opacity-0 group-hover/toast:opacity-100 focus-visible:opacity-100",
        className,
      ),
    })}
    {...props}
  >
    <Icon icon="ph:x" />
  </Primitive.Close>
)
ToastClose.displayName = "ToastClose"
