import { announceControl } from "./control-channel.ts"
import { playOpeningCall } from "./opening-call.ts"
import { answerPracticeCall } from "./practice-answer.ts"
import { makeRecordingSdk, realTiming } from "./recording-sdk.ts"

// The stand-in as a package of its own, built to where the app looks for the vendor's.

const { control, module: sdk } = makeRecordingSdk()
announceControl(control)
if (process.env["LOCAL_RECORDING_SDK_OPENING_CALL"] === "1") {
  playOpeningCall(control, realTiming.schedule, console.log)
  answerPracticeCall(control, realTiming.schedule)
}

export const {
  addEventListener,
  init,
  listDevices,
  prepareDesktopAudioRecording,
  removeEventListener,
  requestPermission,
  shutdown,
  startRecording,
  stopRecording,
} = sdk
