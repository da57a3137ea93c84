import { useEffect, useState } from "react"
import { ToastAction } from "./toast.tsx"

interface Props {
  readonly altText: string
  /** How long the action can be undone. */
  readonly durationMs: number
  readonly onUndo: () => void
}

/**
 * A toast's timer pauses while the toast is hovered or the window is in the background. The time to undo doesn't pause,
 * so the button is disabled when it is over.
 */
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
