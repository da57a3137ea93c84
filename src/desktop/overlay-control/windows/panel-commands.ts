import { Effect, Predicate } from "effect"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { OverlayWindowHandle } from "../../platform/overlay-window.ts"

const commandName = (payload: unknown): unknown => (Predicate.hasProperty(payload, "command") ? payload.command : null)

/** Sends commands to the panel's page. Until the page is ready, only the newest command is kept. */
export const makePanelCommands = (runFork: RunFork) => {
  let ready = false
  let pending: { readonly payload: unknown } | null = null

  const log = (text: string, payload: unknown) =>
    runFork(Effect.logInfo(text).pipe(Effect.annotateLogs({ command: commandName(payload) })))

  return {
    send: (window: OverlayWindowHandle, payload: unknown): void => {
      if (ready) window.sendToPanelView(IpcChannel.PanelCommand, payload)
      else pending = { payload }
      log(ready ? "panel.command sent" : "panel.command queued", payload)
    },
    markReady: (window: OverlayWindowHandle): void => {
      ready = true
      if (pending === null) return
      window.sendToPanelView(IpcChannel.PanelCommand, pending.payload)
      log("panel.command flushed", pending.payload)
      pending = null
    },
    /** Must be called when the page is closed or replaced. */
    reset: (): void => {
      if (pending) log("panel.command dropped", pending.payload)
      pending = null
      ready = false
    },
  }
}
