import { announceControl } from "./control-channel.ts"
import { playOpeningCall } from "./opening-call.ts"
import { answerPracticeCall } from "./practice-answer.ts"
import { makeRecordingSdk, realTiming } from "./recording-sdk.ts"

// The entry of the simulated SDK's package, which is built into the folder of the vendor's package.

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
