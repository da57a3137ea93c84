import { createContext, type ReactNode, use } from "react"
import type { ToastVariant } from "./toast.tsx"

interface UndoOffer {
  /** How long it is offered. The time starts again whenever the focus or the pointer leaves the toasts. */
  readonly durationMs: number
  /** Tells a screen reader what the button undoes. */
  readonly altText: string
  readonly onUndo: () => void
  /** The toast has gone, also after `onUndo`. What could be undone until now may be sent. */
  readonly onEnd?: (() => void) | undefined
}

export interface ToastRequest {
  readonly title: ReactNode
  readonly description?: ReactNode
  /** Normally one `ToastAction`. */
  readonly action?: ReactNode
  readonly variant?: ToastVariant | undefined
  /** Milliseconds until it closes by itself; `Infinity` keeps it until it is dismissed. */
  readonly duration?: number | undefined
  /** Takes the place of `action`. Later toasts don't replace such a toast, because it is the user's only way back. */
  readonly undo?: UndoOffer | undefined
}

/** For a screen, dialog or menu whose code couldn't be fetched. */
export const CODE_NOT_LOADED: ToastRequest = {
  variant: "error",
  title: "Couldn't open this",
  description: "Check your connection and try again.",
}

export interface GlobalToast {
  /**
   * Replaces the toast that is showing, unless that offers to undo something. The function stays the same for the life of
   * the provider.
   */
  readonly showToast: (request: ToastRequest) => void
  /** Takes the request that was shown. */
  readonly closeToast: (request: ToastRequest) => void
}

export const GlobalToastContext = createContext<GlobalToast | null>(null)

export const useGlobalToast = (): GlobalToast => {
  const toast = use(GlobalToastContext)
  if (!toast) throw new Error("useGlobalToast must be used within ToastProvider")
  return toast
}
