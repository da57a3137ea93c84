import { channel } from "node:diagnostics_channel"
import type { RecordingSdkControl } from "./recording-sdk.ts"

/** Gives the local desktop access to the instance of the simulated SDK that the app has loaded. */
const controls = channel("local-recording-sdk")

export const announceControl = (control: RecordingSdkControl): void => controls.publish(control)

export const onControlAnnounced = (listener: (control: RecordingSdkControl) => void): void =>
  controls.subscribe((control) => listener(control as RecordingSdkControl))
