import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { PracticeCallFailed, PracticeCallNotFound, PracticeCallUnavailable } from "#contract/backend/backend-errors.ts"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { nonEmptyTextUpTo, UuidText } from "#contract/common/field-kinds.ts"
import { PracticeCallState } from "#contract/capture/recording-session.ts"
import { Authorization } from "../common/authorization.ts"
import { PracticeCallAction, PracticeCallStarted } from "./practice-call.ts"

const params = { threadId: UuidText }
const step = {
  params,
  success: PracticeCallState,
  error: [PracticeCallUnavailable, PracticeCallFailed, PracticeCallNotFound],
} as const

/** The guided call of the desktop app's onboarding. */
export class PracticeCallGroup extends HttpApiGroup.make("practiceCall")
  .add(
    HttpApiEndpoint.post("startPracticeCall", "/desktop/practice-calls", {
      payload: Schema.Struct({ firstMessage: nonEmptyTextUpTo(4000) }),
      success: PracticeCallStarted,
      error: [PracticeCallUnavailable, PracticeCallFailed],
    }),
    HttpApiEndpoint.get("getPracticeCallForThread", "/desktop/practice-calls/by-thread/:threadId", {
      params,
      success: Schema.NullOr(PracticeCallState),
      error: PracticeCallFailed,
    }),
    HttpApiEndpoint.post("recordPracticeCallAction", "/desktop/practice-calls/:threadId/actions", {
      ...step,
      payload: Schema.Struct({ action: PracticeCallAction }),
    }),
    HttpApiEndpoint.post("endPracticeCall", "/desktop/practice-calls/:threadId/end", {
      ...step,
      payload: Schema.Struct({ label: nonEmptyTextUpTo(200) }),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
