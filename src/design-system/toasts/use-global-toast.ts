import { createContext, type ReactNode, use } from "react"
import type { ToastVariant } from "./toast.tsx"

export interface ToastRequest {
  readonly title: ReactNode
  readonly description?: ReactNode
  /** Normally one `ToastAction`. */
  readonly action?: ReactNode
  readonly variant?: ToastVariant | undefined
  /** Milliseconds until it closes by itself; `Infinity` keeps it until it is dismissed. */
  readonly duration?: number | undefined
  /** Later toasts don't replace it, because the action is the user's only way back. */
  readonly isKept?: boolean | undefined
}

/** For a screen, dialog or menu whose code couldn't be fetched. */
export const CODE_NOT_LOADED: ToastRequest = {
  variant: "error",
  title: "Couldn't open this",
  description: "Check your connection and try again.",
}

export interface GlobalToast {
  /** Replaces the toast that is showing, unless that is kept. The function stays the same for the life of the provider. */
  readonly showToast: (request: ToastRequest) => void
}

export const GlobalToastContext = createContext<GlobalToast | null>(null)

export const useGlobalToast = (): GlobalToast => {
  const toast = use(GlobalToastContext)
  if (!toast) throw new Error("useGlobalToast must be used within ToastProvider")
  return toast
}
