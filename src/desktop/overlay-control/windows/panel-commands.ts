import { Effect } from "effect"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import type { PanelCommandPayload } from "#contract/overlay/panel.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { OverlayWindowHandle } from "../../platform/overlay-window.ts"

/** Sends commands to the panel's page. Until the page is ready, only the newest command is kept. */
export const makePanelCommands = (runFork: RunFork) => {
  let ready = false
  let pending: PanelCommandPayload | null = null

  const log = (text: string, { command }: PanelCommandPayload) =>
    runFork(Effect.logInfo(text).pipe(Effect.annotateLogs({ command })))

  return {
    isReady: () => ready,
    send: (window: OverlayWindowHandle, payload: PanelCommandPayload): void => {
      if (ready) window.sendToPanelView(IpcChannel.PanelCommand, payload)
      else pending = payload
      log(ready ? "panel.command sent" : "panel.command queued", payload)
    },
    markReady: (window: OverlayWindowHandle): void => {
      ready = true
      if (pending === null) return
      window.sendToPanelView(IpcChannel.PanelCommand, pending)
      log("panel.command flushed", pending)
      pending = null
    },
    /** Must be called when the page is closed or replaced. */
    reset: (): void => {
      if (pending) log("panel.command dropped", pending)
      pending = null
      ready = false
    },
  }
}
