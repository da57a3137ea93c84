import { Effect } from "effect"
import { useEffect, useRef } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import { useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { useDesktopRecordingFlags } from "../recording/recording-flags.ts"
import { makePeriodicTicker } from "./periodic-ticker.ts"

export const RECORDING_CONFIG_RESYNC_MS = 30_000

/** Keeps sending the remote recording switch: it is the one message that the main process must not miss. */
export const RecordingConfigRelay = () => {
  const bridge = useDesktopBridge()
  const { recordingEnabled, killSwitchMessage } = useDesktopRecordingFlags()
  const wasEnabled = useRef(recordingEnabled)

  useEffect(() => {
    if (!bridge.isAvailable) return
    if (recordingEnabled !== wasEnabled.current) {
      wasEnabled.current = recordingEnabled
      const { KillSwitchActivated, KillSwitchDeactivated } = DESKTOP_EVENTS
      getAnalytics().trackEvent(recordingEnabled ? KillSwitchDeactivated : KillSwitchActivated)
    }
    const send = Effect.match(
      bridge.invoke(IpcChannel.RecordingConfigSet, { recordingEnabled, killSwitchMessage }, EmptyPayload),
      {
        onSuccess: () => {},
        onFailure: (error) => console.warn("RecordingConfigRelay: send failed; next resync re-sends", { error }),
      },
    )
    const ticker = makePeriodicTicker({ tick: () => Effect.runPromise(send), interval: RECORDING_CONFIG_RESYNC_MS })
    void ticker.start()
    return ticker.stop
  }, [bridge, recordingEnabled, killSwitchMessage])

  return null
}
