import { type CallScript, PILOT_REVIEW, PRACTICE_LINE } from "#local/recording-sdk/call-script.ts"
import { onControlAnnounced } from "#local/recording-sdk/control-channel.ts"
import type { Confirmation, Fault, Operation, RecordingSdkControl } from "#local/recording-sdk/recording-sdk.ts"
import { desktop, desktopChanged, desktopEvents } from "./desktop.ts"
import { LocalMenu } from "./menus.ts"
import { privacy } from "./system-privacy.ts"

/** Controls simulated calls and faults of the recording SDK. `windowId` defaults to the first call or recording. */
export type CallCommand =
  | { readonly do: "start-call"; readonly script?: CallScript }
  | { readonly do: "end-call"; readonly windowId?: string }
  /** Speaks into the microphone outside a call. */
  | { readonly do: "say"; readonly text: string }
  | { readonly do: "end-recording-unasked"; readonly windowId?: string }
  | { readonly do: "set-sdk-fault"; readonly operation: Operation; readonly fault: Fault | null }
  | { readonly do: "confirm-starts" | "confirm-stops"; readonly by: Confirmation }
  | { readonly do: "crash-sidecar"; readonly code?: number; readonly signal?: string }
  | { readonly do: "restart-sidecar" }
  | { readonly do: "emit-sdk-event"; readonly type: string; readonly payload: unknown }

let sdk: RecordingSdkControl | undefined

const SDK_PERMISSIONS = { microphone: "microphone", screen: "screen-capture", accessibility: "accessibility" } as const

const tellSdkOfUser = () => {
  const { email, permissions, user } = privacy.describe()
  sdk?.setUser(user, email)
  for (const { permission } of permissions) {
    sdk?.setPermission(SDK_PERMISSIONS[permission], privacy.statusOf(permission))
  }
}
desktopEvents.on("permissions-changed", tellSdkOfUser)
// The app remembers the answers to its own prompts until it ends, and these were the previous user's.
desktopEvents.on("user-switched", () => {
  for (const { permission } of privacy.describe().permissions) {
    sdk?.emit("permission-status", {
      permission: SDK_PERMISSIONS[permission],
      status: privacy.statusOf(permission),
    })
  }
})

onControlAnnounced((control) => {
  sdk = control
  tellSdkOfUser()
  control.onChange(desktopChanged)
})

const first = (ids: ReadonlyArray<string>, what: string): string => {
  if (ids[0] === undefined) throw new Error(`There is no ${what}.`)
  return ids[0]
}

export const performCallCommand = (command: CallCommand): void => {
  if (!sdk) throw new Error("The app has not loaded the local recording SDK.")
  switch (command.do) {
    case "start-call":
      desktop.isUserElsewhere = true
      return sdk.startCall(command.script)
    case "end-call":
      return sdk.endCall(command.windowId ?? first(sdk.callsUnderWay(), "call"))
    case "say":
      return sdk.say(command.text)
    case "end-recording-unasked":
      return sdk.endRecordingUnasked(command.windowId ?? first(sdk.openRecordings(), "recording"))
    case "set-sdk-fault":
      return sdk.setFault(command.operation, command.fault)
    case "confirm-starts":
      return sdk.confirmStartsBy(command.by)
    case "confirm-stops":
      return sdk.confirmStopsBy(command.by)
    case "crash-sidecar":
      return sdk.exit(command.code ?? 1, command.signal)
    case "restart-sidecar":
      return sdk.restartSidecar()
    case "emit-sdk-event":
      return sdk.emit(command.type, command.payload)
  }
}

export const callWindows = (): ReadonlyArray<CallScript["window"]> => sdk?.callWindows() ?? []

export const describeCalls = () => ({
  /** Whether the app detects calls. It misses a call that begins earlier. */
  isDetecting: sdk?.isDetecting() ?? false,
  underWay: sdk?.callsUnderWay() ?? [],
  openRecordings: sdk?.openRecordings() ?? [],
  askedOfSdk: sdk?.asked() ?? [],
})

const UNPLANNED_CALL: CallScript = {
  ...PILOT_REVIEW,
  window: { id: "window-unplanned", title: "Quick question", url: "https://zoom.us/j/95599990000", platform: "zoom" },
}

const refuseOnce = (operation: Operation): CallCommand => ({
  do: "set-sdk-fault",
  operation,
  fault: { refuse: "refused at the request of the local desktop", once: true },
})

/** The menu with these commands in the desktop's menu bar. Null for an app without the recording SDK. */
export const callsMenu = (): LocalMenu | null => {
  if (!sdk) return null
  const { isDetecting, openRecordings, underWay } = describeCalls()
  const canJoin = isDetecting && underWay.length === 0
  const isListening = openRecordings.length > 0 && underWay.length === 0
  const item = (label: string, enabled: boolean, command: CallCommand) => ({
    label,
    enabled,
    click: () => performCallCommand(command),
  })
  return LocalMenu.buildFromTemplate([
    ...(isDetecting
      ? []
      : [{ label: "Calls are noticed once you have signed in and granted the permissions", enabled: false }]),
    item(`Join "${PILOT_REVIEW.window.title}"`, canJoin, { do: "start-call" }),
    item("Join a call that is in no calendar", canJoin, { do: "start-call", script: UNPLANNED_CALL }),
    item("Leave the call", underWay.length > 0, { do: "end-call" }),
    item(`Say "${PRACTICE_LINE}"`, isListening, { do: "say", text: PRACTICE_LINE }),
    { type: "separator" },
    item("Refuse the next start of a recording", true, refuseOnce("startRecording")),
    item("Refuse the next stop of a recording", true, refuseOnce("stopRecording")),
    item("End the recording unasked", openRecordings.length > 0, { do: "end-recording-unasked" }),
    item("Crash the recording SDK", isDetecting, { do: "crash-sidecar" }),
  ])
}
