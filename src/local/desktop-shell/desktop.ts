import { EventEmitter } from "node:events"
import type Electron from "electron"
import type { BrowserPage } from "./browser.ts"
import type { Permission } from "./privacy.ts"

export type Bounds = Electron.Rectangle

const MENU_BAR_HEIGHT = 28
export const TITLE_BAR_HEIGHT = 28
export const ADDRESS_BAR_HEIGHT = 36

/** A page on the desktop: a window's main page, or one that is embedded in the window. */
export interface Surface {
  readonly contents: { readonly id: number; readonly opened: Promise<BrowserPage> }
  /** The position and size of the page on the desktop. */
  readonly bounds: Bounds
  readonly transparent: boolean
}

/** What the desktop needs to know about a window to draw it and to direct pointer and keyboard events to it. */
export interface DesktopWindow {
  readonly id: number
  readonly title: string
  /** The text of the address bar, which only the system browser has. */
  readonly address: string | undefined
  readonly framed: boolean
  readonly visible: boolean
  readonly alwaysOnTop: boolean
  readonly focusable: boolean
  readonly clickThrough: boolean
  readonly bounds: Bounds
  /** Back to front. */
  readonly surfaces: ReadonlyArray<Surface>
  readonly moveTo: (x: number, y: number) => void
  readonly requestClose: () => void
  readonly onFocusChange: (focused: boolean) => void
}

export interface OpenDialog {
  readonly id: number
  readonly title: string
  readonly detail: string
  readonly buttons: ReadonlyArray<string>
  /** Set if this is the operating system's prompt for a permission. */
  readonly permission?: Permission
  readonly answer: (button: number) => void
}

/** The state of the simulated computer as its user sees it. Windows are ordered from back to front. */
export const desktop = {
  /** Whether the app has quit and only waits for the browser to close. */
  isEnding: false,
  displays: [makeDisplay(1, { x: 0, y: 0, width: 1600, height: 1000 })],
  cursor: { x: 0, y: 0 },
  windows: [] as Array<DesktopWindow>,
  focused: null as DesktopWindow | null,
  /** Whether the user's last input went to another app, such as the one in which they have joined a call. */
  isUserElsewhere: false,
  /** Whether the app is hidden as a whole, which only macOS can do. */
  isAppHidden: false,
  dialogs: [] as Array<OpenDialog>,
  notifications: [] as Array<{ readonly title: string; readonly body: string }>,
  clipboard: "",
  /** URLs that were opened in the system browser or by the operating system, oldest first. */
  openedAddresses: [] as Array<string>,
  revealedFiles: [] as Array<string>,
  /** Messages that the app has posted in the meeting's chat. */
  meetingChat: [] as Array<string>,
}

/** Emits "changed", "copied", and the operating system's "permissions-changed", "user-switched" and "restart-app". */
export const desktopEvents = new EventEmitter().setMaxListeners(0)

let announced = false
/** Emits "changed", but only once for several changes in the same turn of the event loop. */
export const desktopChanged = (): void => {
  if (announced) return
  announced = true
  setImmediate(() => {
    announced = false
    desktopEvents.emit("changed")
  })
}

export function makeDisplay(id: number, bounds: Bounds): Electron.Display {
  const workArea = { ...bounds, y: bounds.y + MENU_BAR_HEIGHT, height: bounds.height - MENU_BAR_HEIGHT }
  return {
    id,
    bounds,
    workArea,
    size: bounds,
    workAreaSize: workArea,
    scaleFactor: 1,
    rotation: 0,
  } as Partial<Electron.Display> as Electron.Display
}

export const contains = ({ height, width, x, y }: Bounds, point: Electron.Point): boolean =>
  point.x >= x && point.x < x + width && point.y >= y && point.y < y + height

export const focusWindow = (window: DesktopWindow | null): void => {
  if (window === desktop.focused || (window && !window.focusable)) return
  const previous = desktop.focused
  desktop.focused = window
  previous?.onFocusChange(false)
  window?.onFocusChange(true)
  desktopChanged()
}

export const raiseWindow = (window: DesktopWindow): void => {
  const others = desktop.windows.filter((other) => other !== window)
  const place = window.alwaysOnTop ? others.length : others.filter((other) => !other.alwaysOnTop).length
  desktop.windows = others.toSpliced(place, 0, window)
  desktopChanged()
}

export const removeWindow = (window: DesktopWindow): void => {
  desktop.windows = desktop.windows.filter((other) => other !== window)
  if (desktop.focused === window)
    focusWindow(desktop.windows.findLast((other) => other.visible && other.focusable) ?? null)
  desktopChanged()
}

/** The page that receives a pointer event at a point. Click-through windows receive only moves. */
export const surfaceAt = (
  point: Electron.Point,
  isMove: boolean,
): { window: DesktopWindow; surface: Surface } | undefined => {
  for (const window of desktop.windows.toReversed()) {
    if (!window.visible || (window.clickThrough && !isMove)) continue
    const surface = window.surfaces.findLast(({ bounds }) => contains(bounds, point))
    if (surface) return { window, surface }
  }
  return undefined
}

export const showNotification = (notification: { readonly title: string; readonly body: string }): void => {
  desktop.notifications.push(notification)
  desktopChanged()
}

let lastDialog = 0

/** Shows a dialog, and resolves with the index of the button that was pressed. */
export const showDialog = (content: Omit<OpenDialog, "answer" | "id">): Promise<number> =>
  new Promise((resolve) => {
    const id = ++lastDialog
    const answer = (button: number) => {
      desktop.dialogs = desktop.dialogs.filter((open) => open.id !== id)
      desktopChanged()
      resolve(button)
    }
    desktop.dialogs.push({ ...content, id, answer })
    desktopChanged()
  })
