import { PRACTICE_LINE } from "./call-script.ts"
import type { RecordingSdkControl, Timing } from "./recording-sdk.ts"

const DELAY_MS = 2500

/** Says the sentence that the practice call asks for: the simulated SDK doesn't use the real microphone. */
export const answerPracticeCall = (control: RecordingSdkControl, schedule: Timing["schedule"]): void => {
  let wasListening = false
  control.onChange(() => {
    const isListening = control.openRecordings().length > 0 && control.callsUnderWay().length === 0
    if (isListening && !wasListening) schedule(() => control.say(PRACTICE_LINE), DELAY_MS)
    wasListening = isListening
  })
}
