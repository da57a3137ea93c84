import { Link as RouterLink } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useId, useRef, useState } from "react"
import { createPortal } from "react-dom"
import { Button } from "#design-system/controls/button.tsx"
import { Link } from "#design-system/controls/link.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FLOATING_SURFACE } from "#design-system/styles/shared-classes.ts"
import { useAutoJoinPreference } from "#web/meetings/preferences/use-auto-join-preference.ts"
import { cardPlace, COACHMARK_WIDTH_PX } from "./card-place.ts"
import { type FindAnchor, findNextMeeting, useAnchor, useAnchorRect } from "./use-anchor.ts"

const ANNOUNCEMENT = "Tip: open your next meeting to review goals, risks, and a talk track."

/** The whole window but for the row. What is cut away lets clicks through. */
const holeOver = ({ bottom, left, right, top }: DOMRect): string => {
  const corners = [
    [left, top],
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
  ]
  return `polygon(evenodd, 0 0, 100% 0, 100% 100%, 0 100%, 0 0, ${corners.map(([x, y]) => `${x}px ${y}px`).join(", ")})`
}

const Backdrop = ({ rect }: { readonly rect: DOMRect | null }) => (
  <div aria-hidden>
    <div
      className="fixed inset-0 z-dialog animate-fade-in bg-scrim backdrop-blur-xs"
      style={rect ? { clipPath: holeOver(rect) } : undefined}
    />
    {rect && (
      <div
        className="pointer-events-none fixed z-dialog rounded ring-2 ring-ring"
        style={{ left: rect.left, top: rect.top, width: rect.width, height: rect.height }}
      />
    )}
  </div>
)

interface CardProps {
  readonly rect: DOMRect | null
  /** Whether the focus has lost its place with the card. */
  readonly onDismiss: (losesFocus: boolean) => void
}

const Card = ({ rect, onDismiss }: CardProps) => {
  const headingId = useId()
  const joinsByItself = useAutoJoinPreference().mode === "all_meetings"
  const ref = useRef<HTMLDialogElement>(null)
  const holds = (target: EventTarget | null) => target instanceof Node && ref.current?.contains(target) === true
  const dismiss = () => onDismiss(holds(document.activeElement))
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const isLeaving = event.key === "Tab" && holds(document.activeElement)
    if (isLeaving) event.preventDefault()
    if (isLeaving || event.key === "Escape") dismiss()
  })
  const onPress = useEffectEvent(({ target }: MouseEvent) => {
    if (!holds(target)) onDismiss(false)
  })

  useEffect(() => {
    ref.current?.focus({ preventScroll: true })
    const listening = new AbortController()
    document.addEventListener("keydown", (event) => onKeyDown(event), { signal: listening.signal })
    document.addEventListener("mousedown", (event) => onPress(event), { signal: listening.signal })
    return () => listening.abort()
  }, [])

  return (
    <dialog
      open
      ref={ref}
      aria-labelledby={headingId}
      tabIndex={-1}
      className={cn(
        FLOATING_SURFACE,
        "fixed z-dialog flex max-w-[calc(100vw-2rem)] animate-fade-in flex-col gap-3 p-4 shadow-menu outline-hidden",
        rect ? "m-0" : "inset-0 m-auto",
      )}
      style={{ width: COACHMARK_WIDTH_PX, ...(rect && cardPlace(rect, window.innerWidth)) }}
    >
      <h2 id={headingId} className="flex items-center gap-2 type-title">
        <Icon icon="ph:calendar-blank" width={18} className="text-muted-foreground" />
        Prep for your next meeting
      </h2>
      <p className="type-helper text-pretty">
        {`${joinsByItself ? "Orvo is already lined up to join. " : ""}Open it now to review goals, risks, and a talk track before you walk in.`}
      </p>
      <p className="type-helper text-muted-foreground">
        You can manage auto-joining from{" "}
        <Link asChild className="whitespace-nowrap">
          <RouterLink to="/settings" search={{ tab: "meetings" }}>
            Settings
          </RouterLink>
        </Link>
        .
      </p>
      <Button variant="outline" className="self-end" onClick={dismiss}>
        Got it
      </Button>
    </dialog>
  )
}

interface Props {
  readonly show: boolean
  readonly findAnchor?: FindAnchor
}

/** Points a newcomer at their next meeting, once. Without one that can be joined it stays away. */
export const NextMeetingCoachmark = ({ show, findAnchor = findNextMeeting }: Props) => {
  const [isDismissed, setDismissed] = useState(false)
  const anchor = useAnchor(show, findAnchor)
  const rect = useAnchorRect(anchor)
  const isVisible = show && anchor !== null && !isDismissed

  const dismiss = (losesFocus: boolean) => {
    setDismissed(true)
    // The keyboard goes on at the meeting that the card has pointed at.
    if (losesFocus) anchor?.querySelector("button")?.focus()
  }
  return createPortal(
    <>
      <output aria-live="polite" className="sr-only">
        {isVisible && ANNOUNCEMENT}
      </output>
      {isVisible && <Backdrop rect={rect} />}
      {isVisible && <Card rect={rect} onDismiss={dismiss} />}
    </>,
    document.body,
  )
}
