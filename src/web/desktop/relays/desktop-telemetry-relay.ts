import { TrackDesktopEventPayload } from "#contract/shell/desktop-event.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useBridgePush, useDesktopBridge } from "../bridge/bridge-hooks.ts"

/** The main process has no analytics client of its own. */
export const DesktopTelemetryRelay = () => {
  useBridgePush(useDesktopBridge(), IpcChannel.TrackDesktopEvent, TrackDesktopEventPayload, ({ name, properties }) =>
    getAnalytics().trackEvent(name, properties),
  )
  return null
}
