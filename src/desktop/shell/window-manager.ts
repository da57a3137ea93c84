import { Effect } from "effect"
import { IpcChannel } from "#contract/ipc-channel.ts"
import type { Area, DisplayProvider } from "../platform/displays.ts"
import type { MainWindowFactory, MainWindowHandle } from "../platform/main-window.ts"
import { BootstrapError } from "./lifecycle-hook.ts"

const DEFAULT_WIDTH = 1280
const DEFAULT_HEIGHT = 800

const centredOn = ({ height, width, x, y }: Area): Area => {
  const size = { width: Math.min(DEFAULT_WIDTH, width), height: Math.min(DEFAULT_HEIGHT, height) }
  return { ...size, x: Math.round(x + (width - size.width) / 2), y: Math.round(y + (height - size.height) / 2) }
}

export interface WindowManagerDependencies {
  readonly displays: DisplayProvider
  readonly factory: MainWindowFactory
  readonly backgroundColor: string
  readonly rendererUrl: string
  /** True once the app's quit has begun: from then on a close really closes. */
  readonly isQuitting: () => boolean
  readonly activateApp: () => void
  readonly runFork: (task: Effect.Effect<void>) => unknown
}

/** Owns the one main window. Closing it only hides it: the app lives on in the tray. */
export const makeWindowManager = (deps: WindowManagerDependencies) => {
  let handle: MainWindowHandle | undefined
  let creating = false
  let queuedReveal: { readonly path: string | undefined } | undefined

  const liveWindow = () => (handle && !handle.isDestroyed() ? handle : undefined)

  const revealOn = (window: MainWindowHandle, path: string | undefined) => {
    window.focus()
    if (path !== undefined) window.send(IpcChannel.DeepLinkNavigate, { path })
    deps.activateApp()
  }

  const open = Effect.gen(function* () {
    const geometry = centredOn(deps.displays.getPrimaryDisplay().workArea)
    const window = yield* deps.factory.create(geometry, deps.backgroundColor)
    handle = window
    window.onClosed(() => (handle = undefined))
    window.onClose((event) => {
      if (deps.isQuitting()) return
      event.preventDefault()
      window.hide()
    })
    yield* window.loadURL(deps.rendererUrl)
  }).pipe(
    Effect.mapError(({ message }) => new BootstrapError({ message })),
    Effect.ensuring(
      Effect.sync(() => {
        creating = false
        const window = liveWindow()
        if (queuedReveal && window) revealOn(window, queuedReveal.path)
        queuedReveal = undefined
      }),
    ),
  )

  const createMainWindow = Effect.suspend(() => {
    const window = liveWindow()
    if (window) window.focus()
    if (window || creating) return Effect.void
    creating = true
    return open
  })

  return {
    createMainWindow,
    reveal: (path?: string): void => {
      const window = liveWindow()
      if (window && !creating) return revealOn(window, path)
      queuedReveal = { path }
      if (creating) return
      deps.runFork(
        Effect.catch(createMainWindow, (error) => Effect.logError("WindowManager.reveal: recreate failed", error)),
      )
    },
    isMainWindowPage: (pageId: number): boolean => liveWindow()?.pageId === pageId,
    /** Pushes to the main window; without one the push is dropped. */
    send: (channel: IpcChannel, payload: unknown): void => liveWindow()?.send(channel, payload),
  }
}
