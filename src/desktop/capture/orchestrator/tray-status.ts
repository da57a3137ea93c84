import type { TrayState } from "#contract/tray.ts"
import type { TrayContext } from "../../overlay-control/tray/tray-context.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

/** What the tray says of the recording. Before the tray has a context, only its state can be set. */
export const makeTrayStatus = (tray: OrchestratorDeps["tray"]) => {
  const change = (changes: Partial<TrayContext>): void => {
    const context = tray.currentContext()
    if (context !== null) tray.updateContext({ ...context, ...changes })
    else if (changes.trayState !== undefined) tray.setState(changes.trayState)
  }
  return {
    show: (trayState: TrayState): void =>
      change({ trayState, isRecording: trayState === "active", isStopping: false, isPaused: false }),
    /** After a stop that did not end the recording: a paused one is still paused. */
    backToActive: (): void => change({ trayState: "active", isRecording: true, isStopping: false }),
    showStopping: (): void => change({ isStopping: true }),
    showPaused: (isPaused: boolean): void => change({ isPaused }),
  }
}
export type TrayStatus = ReturnType<typeof makeTrayStatus>
