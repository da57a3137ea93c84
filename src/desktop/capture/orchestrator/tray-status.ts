import type { TrayState } from "#contract/overlay/tray.ts"
import type { TrayContext } from "../../overlay-control/tray/tray-context.ts"
import type { OrchestratorDeps } from "./collaborators.ts"

/** Shows the recording's state on the tray. Before the tray has a context, only its icon's state can be set. */
export const makeTrayStatus = ({ permissions, tray }: Pick<OrchestratorDeps, "permissions" | "tray">) => {
  const change = (changes: Partial<TrayContext>): void => {
    const context = tray.currentContext()
    if (context !== null) tray.updateContext({ ...context, ...changes })
    else if (changes.trayState !== undefined) tray.setState(changes.trayState)
  }
  return {
    /** Keeps the paused state if the recording goes on, as it does after a failed stop. */
    settleTrayRecordingState: (state: TrayState): void => {
      // A plain "idle" would hide a missing permission, which may be the reason why the recording ended.
      const trayState = state === "idle" ? permissions.trayState() : state
      const isRecording = trayState === "active"
      change({ trayState, isRecording, isStopping: false, ...(!isRecording && { isPaused: false }) })
    },
    showStopping: (): void => change({ isStopping: true }),
    showPaused: (isPaused: boolean): void => change({ isPaused }),
  }
}
