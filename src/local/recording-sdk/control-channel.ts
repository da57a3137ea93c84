import { channel } from "node:diagnostics_channel"
import type { RecordingSdkControl } from "./recording-sdk.ts"

/** The app loads the stand-in like any package. This is how the desktop around the app gets hold of the same one. */
const controls = channel("local-recording-sdk")

export const announceControl = (control: RecordingSdkControl): void => controls.publish(control)

export const onControlAnnounced = (listener: (control: RecordingSdkControl) => void): void =>
  controls.subscribe((control) => listener(control as RecordingSdkControl))
