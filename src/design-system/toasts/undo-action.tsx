import { useEffect, useState } from "react"
import { ToastAction } from "./toast.tsx"

interface Props {
  readonly altText: string
  /** How long the deed can be undone. */
  readonly durationMs: number
  readonly onUndo: () => void
}

/** A toast waits while it is pointed at or the window is in the background. The deed doesn't, so its offer ends. */
export const UndoAction = ({ altText, durationMs, onUndo }: Props) => {
  const [isOver, setOver] = useState(false)
  useEffect(() => {
    const timer = setTimeout(() => setOver(true), durationMs)
    return () => clearTimeout(timer)
  }, [durationMs])
  return (
    <ToastAction altText={altText} disabled={isOver} onClick={() => onUndo()}>
      Undo
    </ToastAction>
  )
}
