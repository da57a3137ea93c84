/*
 * Lists connectors to connect, and looks after waiting, announcements and focus around the plain
 * rows. The parent owns each row's state. A row here adds a time-out to it and reports once how
 * each wait ended. When a known row becomes connected, its name goes to a screen-reader output,
 * and the focus moves to the next row whose button can be pressed.
 */
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { ConnectRow, type ConnectRowDisplay, type ConnectRowProps } from "./connect-row.tsx"
import { ListCard } from "./list-card.tsx"

export const CONNECT_ROW_TIMEOUT_MS = 120_000

type ConnectEndReason = "connected" | "failed" | "timed_out"

interface TimedRowProps extends ConnectRowProps {
  readonly onEnd: (reason: ConnectEndReason) => void
}

/** A popup that the user closes reports nothing, so a row that is left connecting goes back to its earlier state. */
const TimedRow = ({ row, onConnect, onEnd, buttonRef }: TimedRowProps) => {
  // The last state other than "connecting". A row that is first mounted while connecting has none,
  // so it falls back to "pending" below.
  const [earlierState, setEarlierState] = useState(row.state)
  const [hasTimedOut, setTimedOut] = useState(false)
  // State is set during render, so the stale state is never painted. It can't loop: the next pass
  // finds `earlierState` equal to `row.state` and no time-out.
  if (row.state !== "connecting" && (row.state !== earlierState || hasTimedOut)) {
    setEarlierState(row.state)
    setTimedOut(false)
  }

  const isWaiting = row.state === "connecting" && !hasTimedOut
  // True from the start of a wait until its end is reported, which keeps `onEnd` to one call per
  // wait. A row that mounts without waiting reports nothing.
  const wasWaiting = useRef(false)
  const end = useEffectEvent((reason: ConnectEndReason) => {
    if (wasWaiting.current) onEnd(reason)
    wasWaiting.current = false
  })
  useEffect(() => {
    // Also runs after a time-out, while `row.state` is still "connecting". `end("timed_out")` has
    // cleared the ref by then, so no extra "failed" is reported.
    if (!isWaiting) return end(row.state === "connected" ? "connected" : "failed")
    wasWaiting.current = true
    const timer = setTimeout(() => {
      setTimedOut(true)
      end("timed_out")
    }, CONNECT_ROW_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [isWaiting, row.state])

  const fallback = earlierState === "needs_reauth" ? earlierState : "pending"
  return (
    <ConnectRow
      row={hasTimedOut ? { ...row, state: fallback } : row}
      buttonRef={buttonRef}
      onConnect={() => {
        // If the parent never left "connecting", its state won't change on this press. Clearing
        // the time-out is what shows the row as connecting again and starts a new timer.
        setTimedOut(false)
        onConnect()
      }}
    />
  )
}

/** The provider that was last seen to become connected, once for each. One that is connected at first sight isn't news. */
const useNewlyConnected = (rows: ReadonlyArray<ConnectRowDisplay>): string | undefined => {
  // Once a provider is marked connected it stays so, even if its row later loses the connection,
  // so connecting it again isn't announced a second time.
  const [seen, setSeen] = useState<{ readonly isConnected: ReadonlyMap<string, boolean>; readonly newest?: string }>({
    isConnected: new Map(),
  })
  // Picks providers not seen before and those that have just become connected. After the update
  // below neither condition holds for them, which ends the rerendering.
  const changed = rows.filter(({ provider, state }) => {
    const wasConnected = seen.isConnected.get(provider)
    return wasConnected === undefined || (!wasConnected && state === "connected")
  })
  if (changed.length > 0) {
    // Only a provider already in the map can be news. If Linear goes from pending to connected, it
    // is named. If it first appears as connected, it is only recorded. When several connect at
    // once, the last in row order wins.
    const newest = changed.findLast(({ provider }) => seen.isConnected.has(provider))?.provider
    const entries = changed.map(({ provider, state }) => [provider, state === "connected"] as const)
    setSeen({ ...seen, isConnected: new Map([...seen.isConnected, ...entries]), ...(newest && { newest }) })
  }
  return seen.newest
}

interface ConnectRowsListProps {
  readonly title: string
  readonly rows: ReadonlyArray<ConnectRowDisplay>
  readonly onConnect: (provider: string) => void
  readonly onClose: () => void
  readonly onConnectEnd?: ((provider: string, reason: ConnectEndReason) => void) | undefined
}

export const ConnectRowsList = ({ title, rows, onConnect, onClose, onConnectEnd }: ConnectRowsListProps) => {
  const list = useRef<HTMLDivElement>(null)
  const buttons = useRef(new Map<string, HTMLButtonElement | null>())
  const hasClosed = useRef(false)
  const announced = useNewlyConnected(rows)

  // The connected row has lost its button. The focus goes on from there, unless the user has put it elsewhere.
  const focusRowAfter = useEffectEvent((connected: string) => {
    // Browsers move the focus to the body when the focused button is removed, so the body counts
    // as the user not having gone elsewhere.
    const focused = document.activeElement
    if (focused !== document.body && !list.current?.contains(focused)) return
    const place = rows.findIndex(({ provider }) => provider === connected)
    // For rows A, B, C and a connection of B, the order is C, then A. The connected row itself is
    // left out.
    const following = [...rows.slice(place + 1), ...rows.slice(0, place)]
    // Connected rows have no button and connecting ones have a disabled button, so both are
    // skipped. If none is left, the focus stays where it is.
    const next = following.map(({ provider }) => buttons.current.get(provider)).find((each) => each?.disabled === false)
    next?.focus({ preventScroll: true })
  })
  useEffect(() => {
    if (announced) focusRowAfter(announced)
  }, [announced])

  // A ref rather than state, so that a second press before the next render is caught too.
  const closeOnce = () => {
    if (!hasClosed.current) onClose()
    hasClosed.current = true
  }

  return (
    <div ref={list} className="relative">
      <ListCard title={title} icon="ph:plugs" onClose={closeOnce}>
        {rows.map((row) => (
          <TimedRow
            key={row.provider}
            row={row}
            buttonRef={(button) => void buttons.current.set(row.provider, button)}
            onConnect={() => onConnect(row.provider)}
            onEnd={(reason) => onConnectEnd?.(row.provider, reason)}
          />
        ))}
      </ListCard>
      <output className="sr-only">{announced && `${connectorDisplay(announced).label} connected`}</output>
    </div>
  )
}
