import { Atom } from "effect/reactivity"
import { createContext } from "react"
import { getAnalytics } from "../analytics/analytics.ts"

export const mobileNavOpenAtom = Atom.keepAlive(Atom.make(false))

/** Counts the clicks on "Show chat" in the top bar. After each, the thread screen closes what covers its chat. */
export const showChatRequestAtom = Atom.make(0)

/** Set by a thread's or a workspace's screen while a rail, canvas or detail is open beside it, or on a phone above it. */
export const threadSideSurfaceOccupiedAtom = Atom.make(false)

/** The width that the sidebar takes, in pixels. */
export const SidebarWidthContext = createContext(0)

/** Null outside the frame's main area. */
export const SetCanvasOpenContext = createContext<((isOpen: boolean) => void) | null>(null)

export const trackPanelToggled = (isExpanded: boolean): void =>
  getAnalytics().trackEvent("app_shell.panel.toggled", { state: isExpanded ? "expanded" : "collapsed" })
