import { createContext, Fragment, use, useCallback } from "react"
import { composeHandlers } from "../menus/floating-layer.ts"
import type { ToastPartProps, ToastParts } from "./toast.tsx"

const CloseContext = createContext(() => {})

const Root = ({ open, onOpenChange, duration: _duration, ...props }: ToastPartProps<"Root">) => {
  const close = useCallback(() => onOpenChange?.(false), [onOpenChange])
  if (!open) return null
  return (
    <CloseContext value={close}>
      <div role="alert">
        <ol>
          <li {...props} />
        </ol>
      </div>
    </CloseContext>
  )
}

const Close = (props: ToastPartProps<"Close">) => (
  <button type="button" {...props} onClick={composeHandlers(props.onClick, use(CloseContext))} />
)

/**
 * Replaces the primitive if its code can't be loaded, which is when there are errors to report. Such a toast has no
 * timer to pause: unless it offers to undo something, it stays until it is dismissed or replaced.
 */
export const FallbackToastParts: ToastParts = {
  Provider: Fragment,
  Viewport: () => null,
  Root,
  Title: (props) => <div {...props} />,
  Description: (props) => <div {...props} />,
  Action: ({ altText: _altText, ...props }) => <Close {...props} />,
  Close,
}
