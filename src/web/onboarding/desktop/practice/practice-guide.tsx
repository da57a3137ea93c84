/*
 * Shows a guide's lines one by one and then tells the caller that all are out. `useLineReveal`
 * recognises a list by its first line: a longer list with the same first line continues from where
 * it was, and a new first line starts over at one. `PracticeGuide` renders the shown lines above
 * the step's buttons.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from "react"

export const GUIDE_LINE_INTERVAL_MS = 1000

type Lines = ReadonlyArray<string>

/** Returns how many lines to show. The callback runs once per length of the list, one interval after its last line. */
export const useLineReveal = (lines: Lines, onAllRevealed?: () => void): number => {
  const [first] = lines
  const [reveal, setReveal] = useState({ first, count: 1 })
  const reportedLength = useRef(0)
  // Falls back to 1 in the very render that brings a new list, before the effect has run.
  const count = reveal.first === first ? reveal.count : 1

  const tick = useEffectEvent((shownFirst: string | undefined) => {
    if (count < lines.length) return setReveal({ first: shownFirst, count: count + 1 })
    // An empty list matches the initial 0, so it is never reported.
    if (reportedLength.current === lines.length) return
    reportedLength.current = lines.length
    onAllRevealed?.()
  })
  useEffect(() => {
    reportedLength.current = 0
    const timer = setInterval(() => tick(first), GUIDE_LINE_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [first])
  return Math.min(count, lines.length)
}

/** Every second piece between pairs of "**" is strong. */
export const renderEmphasis = (line: string): ReactNode =>
  line.split("**").map((piece, index) => (index % 2 === 0 ? piece : <strong key={piece}>{piece}</strong>))

interface Props {
  /**
   * The texts serve as React keys, so no line may occur twice in a list.
   */
  readonly lines: Lines
  readonly onLinesRevealed?: (() => void) | undefined
  /** The step's buttons. */
  readonly children?: ReactNode
}

export const PracticeGuide = ({ children, lines, onLinesRevealed }: Props) => {
  const count = useLineReveal(lines, onLinesRevealed)
  return (
    <>
      <div aria-live="polite" className="grid gap-4">
        {lines.slice(0, count).map((line) => (
          <p
            key={line}
            className="animate-fade-rise type-section text-pretty [--rise:8px] [animation-duration:350ms] [&_strong]:font-semibold"
          >
            {renderEmphasis(line)}
          </p>
        ))}
      </div>
      {children}
    </>
  )
}
