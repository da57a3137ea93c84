const RECORDER_TYPES = ["audio/webm;codecs=opus", "audio/webm"]

export const supportedRecorderType = (): string | undefined =>
  typeof MediaRecorder === "undefined" ? undefined : RECORDER_TYPES.find((type) => MediaRecorder.isTypeSupported(type))

export const isDictationSupported = (): boolean =>
  typeof navigator.mediaDevices?.getUserMedia === "function" &&
  typeof WebSocket !== "undefined" &&
  supportedRecorderType() !== undefined
