/*
 * Owns the tray icon and keeps it in step with the latest context. Each context is turned into an
 * image, a tooltip, a menu and a menu bar title, and each of these is compared with what was last
 * applied before the icon is touched. `initialize` must have created the icon first: until then,
 * and after `shutdown`, contexts are dropped. A failed render is logged and not thrown, so callers
 * can push contexts without handling errors.
 */
import { Effect } from "effect"
import type { TrayError } from "#contract/shell/desktop-errors.ts"
import type { TrayState } from "#contract/overlay/tray.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { TrayFactory, TrayHandle, TrayMenuItem } from "../../platform/tray.ts"
import type { TrayContext } from "./tray-context.ts"
import type { TrayIconResolver } from "./tray-icon-resolver.ts"
import { buildFirstCloseTooltip, buildTooltips, composeMenuBarTitle } from "./tray-labels.ts"
import { buildMenuTemplate, minutesLeftOf, type TrayCallbacks } from "./tray-menu-template.ts"

export interface Tray {
  readonly initialize: (context: TrayContext) => Effect.Effect<void, TrayError>
  readonly setState: (trayState: TrayState) => void
  readonly updateContext: (context: TrayContext) => void
  readonly showFirstCloseTooltip: () => void
  readonly shutdown: () => void
  /** Null until the icon exists. */
  readonly currentContext: () => TrayContext | null
  /**
   * The menu last handed to the icon, which is older than the context if setting a newer one
   * failed.
   */
  readonly currentMenu: () => ReadonlyArray<TrayMenuItem> | null
}

export interface TrayManagerDeps {
  readonly factory: TrayFactory
  readonly resolver: TrayIconResolver
  readonly callbacks: TrayCallbacks
  readonly firstCloseTooltipShown: () => boolean
  readonly appName: string
  readonly now: () => number
  readonly runFork: RunFork
}

type TrayPart = "image" | "tooltip" | "menu" | "title"

/** The reported state can be idle during a recording: if a bot records, or a permission changed during a call. */
const deriveDisplayedTrayState = ({ entries, trayState }: TrayContext): TrayState =>
  trayState === "idle" && entries.length > 0 ? "active" : trayState

/**
 * JSON leaves functions out, so a click counts just as present or absent. An item whose click must
 * act on something else therefore needs a different id or label, or the old menu stays.
 */
const fingerprintOf = (menu: ReadonlyArray<TrayMenuItem>): string =>
  JSON.stringify(menu.map((item) => ({ ...item, click: item.click !== undefined })))

const menuBarTitleOf = (context: TrayContext, nowMs: number): string => {
  const title = composeMenuBarTitle(context.entries)
  if (title === null) return ""
  const minutesLeft = minutesLeftOf(context, nowMs)
  // An entry titled A with 23 minutes to go gives "A · 23m left".
  return minutesLeft === null ? title : `${title} · ${minutesLeft} left`
}

/** Applies only what differs to the tray icon: replacing the menu would close it while the user has it open. */
export const makeTrayManager = (deps: TrayManagerDeps): Tray => {
  const { appName, callbacks, resolver } = deps
  const tooltips = buildTooltips(appName)
  const applied = new Map<TrayPart, string>()
  let handle: TrayHandle | null = null
  let current: TrayContext | null = null
  let currentMenu: ReadonlyArray<TrayMenuItem> | null = null

  const applyIfChanged = (part: TrayPart, value: string, set: (value: string) => void) => {
    if (applied.get(part) === value) return
    set(value)
    // Recorded after `set` has returned, so a setter that throws is tried again on the next
    // render.
    applied.set(part, value)
  }

  const render = (tray: TrayHandle, context: TrayContext): void => {
    const nowMs = deps.now()
    const state = deriveDisplayedTrayState(context)
    // The setters are called without their object, so a `TrayHandle` must not rely on `this` in
    // them.
    applyIfChanged("image", resolver.resolve(state), tray.setImage)
    applyIfChanged("tooltip", tooltips[state], tray.setToolTip)
    const menu = buildMenuTemplate(context, callbacks, appName, { nowMs })
    // The fingerprint serves for comparison alone; the icon gets the items themselves, with their
    // clicks.
    applyIfChanged("menu", fingerprintOf(menu), () => {
      tray.setContextMenu(menu)
      currentMenu = menu
    })
    applyIfChanged("title", menuBarTitleOf(context, nowMs), tray.setTitle)
  }

  const apply = (context: TrayContext): void => {
    if (handle === null) return
    // Stored before rendering, so that a later `setState` builds on this context even if the
    // render fails.
    current = context
    try {
      render(handle, context)
    } catch (error) {
      // What couldn't be applied still differs, so the next context applies it.
      deps.runFork(Effect.logWarning("Tray render failed; skipped this apply").pipe(Effect.annotateLogs({ error })))
    }
  }

  return {
    initialize: Effect.fnUntraced(function* (context) {
      // A second call while the icon exists does nothing, which prevents a second icon.
      if (handle) return
      handle = yield* deps.factory.create(resolver.resolve(context.trayState))
      // A new icon shows none of what an earlier one was given, so everything has to be applied
      // again.
      applied.clear()
      deps.factory.onLeftClick(handle, callbacks.onLeftClick)
      apply(context)
    }),
    setState: (trayState) => {
      // Also useful with an unchanged state: the image path is resolved afresh and applied if it
      // now differs.
      if (current) apply({ ...current, trayState })
    },
    updateContext: apply,
    showFirstCloseTooltip: () => {
      if (handle && !deps.firstCloseTooltipShown()) handle.displayBalloon(buildFirstCloseTooltip(appName))
    },
    shutdown: () => {
      handle?.destroy()
      // Lets later contexts be ignored rather than sent to a destroyed icon, and allows
      // `initialize` to create another.
      handle = null
    },
    currentContext: () => current,
    currentMenu: () => currentMenu,
  }
}
