import { PRACTICE_LINE } from "./call-script.ts"
import type { RecordingSdkControl, Timing } from "./recording-sdk.ts"

const DELAY_MS = 2500

/** The stand-in doesn't hear a newcomer's own microphone, so it says what the practice call has just asked them for. */
export const answerPracticeCall = (control: RecordingSdkControl, schedule: Timing["schedule"]): void => {
  let wasListening = false
  control.onChange(() => {
    const isListening = control.openRecordings().length > 0 && control.callsUnderWay().length === 0
    if (isListening && !wasListening) schedule(() => control.say(PRACTICE_LINE), DELAY_MS)
    wasListening = isListening
  })
}
