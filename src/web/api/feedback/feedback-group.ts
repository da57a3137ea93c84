import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { created } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { MessageNotFound } from "../threads/thread-errors.ts"
import { FeedbackInput, FeedbackStats, FeedbackStatsQuery, FeedbackThreadMismatch, FeedbackView } from "./feedback.ts"

export class FeedbackGroup extends HttpApiGroup.make("feedback")
  .add(
    HttpApiEndpoint.post("submitFeedback", "/feedback", {
      payload: FeedbackInput,
      success: created(FeedbackView),
      error: [MessageNotFound, FeedbackThreadMismatch],
    }),
    HttpApiEndpoint.get("getFeedbackStats", "/feedback/stats", { query: FeedbackStatsQuery, success: FeedbackStats }),
    HttpApiEndpoint.get("getFeedback", "/feedback/:messageId", {
      params: { messageId: UuidText },
      success: Schema.NullOr(FeedbackView),
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
