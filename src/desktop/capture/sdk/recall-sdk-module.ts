export type RecallEventName =
  | "error"
  | "log"
  | "media-capture-status"
  | "meeting-closed"
  | "meeting-detected"
  | "meeting-updated"
  | "permission-status"
  | "realtime-event"
  | "recording-ended"
  | "recording-started"
  | "shutdown"

export type RecallEventListener = (payload: unknown) => void

export interface RecallEventSource {
  readonly addEventListener: (type: RecallEventName, listener: RecallEventListener) => void
  readonly removeEventListener: (type: RecallEventName, listener: RecallEventListener) => void
}

export interface StopRecordingRequest {
  readonly windowId: string
}

export interface StartRecordingRequest {
  readonly windowId: string
  readonly uploadToken: string
}

/** What the app uses of the vendor's module. Only the adapter calls it. */
export interface RecallSdkModule extends RecallEventSource {
  readonly init: (options: {
    readonly apiUrl: string
    readonly api_url: string
    readonly acquirePermissionsOnStartup: Array<string>
  }) => Promise<unknown>
  readonly shutdown: () => Promise<unknown>
  readonly requestPermission: (permission: string) => Promise<unknown>
  readonly prepareDesktopAudioRecording: () => Promise<string>
  readonly startRecording: (request: StartRecordingRequest) => Promise<unknown>
  readonly stopRecording: (request: StopRecordingRequest) => Promise<unknown>
  readonly listDevices: () => Promise<unknown>
}
