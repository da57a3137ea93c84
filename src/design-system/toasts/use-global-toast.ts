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
}

export interface GlobalToast {
  /** Replaces the toast that is showing. The function stays the same for the life of the provider. */
  readonly showToast: (request: ToastRequest) => void
}

export const GlobalToastContext = createContext<GlobalToast | null>(null)

export const useGlobalToast = (): GlobalToast => {
  const toast = use(GlobalToastContext)
  if (!toast) throw new Error("useGlobalToast must be used within ToastProvider")
  return toast
}
