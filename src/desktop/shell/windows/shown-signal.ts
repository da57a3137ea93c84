import { makeListenerRegistry } from "../../common/listener-registry.ts"
import type { ShownStateEvent } from "../../platform/main-window.ts"

type WindowEvent = ShownStateEvent | "created" | "closed"

interface Presence {
  readonly exists: boolean
  readonly minimized: boolean
  readonly hidden: boolean
}

const CHANGES: Record<WindowEvent, Partial<Presence>> = {
  created: { exists: true, minimized: false, hidden: false },
  closed: { exists: false },
  minimize: { minimized: true },
  restore: { minimized: false },
  hide: { hidden: true },
  show: { minimized: false, hidden: false },
}

/** Tracks whether the main window is open and neither minimized nor hidden. Listeners are called only on changes. */
export const makeShownSignal = () => {
  const listeners = makeListenerRegistry<boolean>()
  let presence: Presence = { exists: false, minimized: false, hidden: false }
  const isShown = (): boolean => presence.exists && !presence.minimized && !presence.hidden
  return {
    isShown,
    subscribe: listeners.add,
    apply: (event: WindowEvent): void => {
      const wasShown = isShown()
      presence = { ...presence, ...CHANGES[event] }
      if (isShown() !== wasShown) listeners.emit(!wasShown)
    },
  }
}
