import { Atom } from "effect/reactivity"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { RequestedMeetings } from "#contract/capture/recording-control.ts"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"

const NONE: RequestedMeetings = []

const requestedMeetingsQuery = Atom.make((get) => {
  const bridge = getDesktopBridge()
  get.addFinalizer(bridge.on(IpcChannel.RequestedMeetingsChanged, EmptyPayload, () => get.refreshSelf()))
  return bridge.invoke(IpcChannel.RequestedMeetingsGet, {}, RequestedMeetings)
})

/** The calendar events whose calls the main process transcribes as soon as the user joins. */
export const useRequestedMeetings = (): RequestedMeetings => useQuery(requestedMeetingsQuery).data ?? NONE
