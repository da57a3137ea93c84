import { type FocusEvent, type ReactNode, useMemo, useRef, useState } from "react"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { useFloatingPrimitives } from "../menus/use-floating-primitives.ts"
import { FallbackToastParts } from "./fallback-toast-parts.tsx"
import {
  Toast,
  TOAST_VIEWPORT_CLASSES,
  ToastClose,
  ToastDescription,
  ToastPartsContext,
  ToastTitle,
  ToastViewport,
} from "./toast.tsx"
import { type GlobalToast, GlobalToastContext, type ToastRequest } from "./use-global-toast.ts"

interface CurrentToast {
  readonly request: ToastRequest
  readonly number: number
  readonly isOpen: boolean
}

/** A closing toast leaves the focus on its empty list, where nobody can see it. Returns it to where it came from. */
const useFocusReturn = () => {
  const origin = useRef<HTMLElement>(null)
  return ({ currentTarget, relatedTarget, target }: FocusEvent) => {
    if (!(relatedTarget instanceof HTMLElement)) return
    if (!currentTarget.contains(relatedTarget)) origin.current = relatedTarget
    else if (target.matches("ol") && target.contains(relatedTarget)) origin.current?.focus({ preventScroll: true })
  }
}

const RequestedToast = ({ toast, onClose }: { readonly toast: CurrentToast; readonly onClose: () => void }) => {
  const [hasLoadFailed, setLoadFailed] = useState(false)
  const returnFocus = useFocusReturn()
  const primitives = useFloatingPrimitives(!hasLoadFailed, () => setLoadFailed(true))
  const Parts = hasLoadFailed ? FallbackToastParts : primitives?.Toast
  // The toast's timer starts when it appears, so waiting for the code doesn't shorten it.
  if (!Parts) return null

  const { title, description, action, variant, duration } = toast.request
  const hasAction = hasDisplayContent(action)
  const hasDescription = hasDisplayContent(description)
  return (
    <ToastPartsContext value={Parts}>
      <Parts.Provider>
        <div className="contents" onFocus={returnFocus}>
          <Toast
            open={toast.isOpen}
            onOpenChange={onClose}
            variant={variant}
            layout={hasAction && !hasDescription ? "inline" : "stacked"}
            {...(duration === undefined ? {} : { duration })}
          >
            <ToastTitle>{title}</ToastTitle>
            {hasDescription && <ToastDescription>{description}</ToastDescription>}
            {hasAction && <div className={hasDescription ? "mt-2 flex gap-2" : "flex gap-2"}>{action}</div>}
            <ToastClose />
          </Toast>
          <ToastViewport />
        </div>
      </Parts.Provider>
    </ToastPartsContext>
  )
}

/** Shows the latest toast to everything below it, above those that offer something for a limited time. */
export const ToastProvider = ({ children }: { readonly children?: ReactNode }) => {
  const [toasts, setToasts] = useState<ReadonlyArray<CurrentToast>>([])
  const globalToast = useMemo<GlobalToast>(
    () => ({
      showToast: (request) =>
        setToasts((held) => [
          ...held.filter((toast) => toast.isOpen && toast.request.isKept),
          { request, number: (held.at(-1)?.number ?? 0) + 1, isOpen: true },
        ]),
    }),
    [],
  )
  const close = (closed: CurrentToast) =>
    setToasts((held) => held.map((toast) => (toast === closed ? { ...toast, isOpen: false } : toast)))

  return (
    <GlobalToastContext value={globalToast}>
      {children}
      {toasts.length > 0 && (
        <div className={TOAST_VIEWPORT_CLASSES}>
          {/* Each has its own primitive, which would carry over the pause of a toast dismissed under the pointer. */}
          {toasts.map((toast) => (
            <RequestedToast key={toast.number} toast={toast} onClose={() => close(toast)} />
          ))}
        </div>
      )}
    </GlobalToastContext>
  )
}
