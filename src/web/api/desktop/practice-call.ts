import { Schema } from "effect"
import { PracticeSellerAction } from "#contract/capture/recording-session.ts"

export const PracticeCallAction = PracticeSellerAction.pick(["brought_on", "help_me_respond", "panel_opened", "asked"])
export type PracticeCallAction = typeof PracticeCallAction.Type

/** The next step that the practice call waits for. */
export const PracticeCallWaitingFor = PracticeSellerAction
export type PracticeCallWaitingFor = typeof PracticeCallWaitingFor.Type

export const PracticeCallStarted = Schema.Struct({ threadId: Schema.String, sessionId: Schema.String })
export type PracticeCallStarted = typeof PracticeCallStarted.Type
