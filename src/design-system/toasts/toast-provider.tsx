import * as Primitive from "radix-ui/toast"
import { type ReactNode, useMemo, useState } from "react"
import { hasDisplayContent } from "../content/has-display-content.ts"
import { Toast, ToastClose, ToastDescription, ToastTitle, ToastViewport } from "./toast.tsx"
import { type GlobalToast, GlobalToastContext, type ToastRequest } from "./use-global-toast.ts"

interface CurrentToast {
  readonly request: ToastRequest
  readonly number: number
  readonly isOpen: boolean
}

const RequestedToast = ({ toast, onClose }: { readonly toast: CurrentToast; readonly onClose: () => void }) => {
  const { title, description, action, variant, duration } = toast.request
  const hasAction = hasDisplayContent(action)
  const hasDescription = hasDisplayContent(description)
  return (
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
  )
}

/** Shows one toast at a time, for everything below it. */
export const ToastProvider = ({ children }: { readonly children?: ReactNode }) => {
  const [current, setCurrent] = useState<CurrentToast | null>(null)
  const globalToast = useMemo<GlobalToast>(
    () => ({
      showToast: (request) => setCurrent((last) => ({ request, number: (last?.number ?? 0) + 1, isOpen: true })),
    }),
    [],
  )
  // An action that shows the next toast closes its own one afterwards; that must not close the new one.
  const close = (number: number) => setCurrent((last) => (last?.number === number ? { ...last, isOpen: false } : last))

  return (
    <GlobalToastContext value={globalToast}>
      {children}
      {/* Keyed as a whole: the primitive would carry the pause of a toast dismissed under the pointer over to the next. */}
      <Primitive.Provider key={current?.number}>
        {current && <RequestedToast toast={current} onClose={() => close(current.number)} />}
        <ToastViewport />
      </Primitive.Provider>
    </GlobalToastContext>
  )
}
