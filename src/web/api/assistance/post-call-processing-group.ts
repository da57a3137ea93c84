/*
 * Declares the endpoints for the summary of a call: reading it, retrying it and following its
 * status. They share one path parameter, which must be a UUID.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { OkResponse } from "../common/answers.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"
import {
  SummaryNotFailed,
  SummaryNotFound,
  SummaryStatus,
  SummaryStatusEvent,
  SummaryUnavailable,
} from "./call-summary.ts"

/** A bot session or a desktop recording. */
const params = { sessionId: UuidText }

/**
 * The stream sends `summary_status` events without the text, so a client that sees "ready" gets
 * the content from `getSummary`. Retrying declares `SummaryNotFailed`, a conflict, for a summary
 * that is in another state. The stream describes its 404 by the tagged body at that status, where
 * the other two endpoints name `SummaryNotFound`.
 */
export class PostCallProcessingGroup extends HttpApiGroup.make("postCallProcessing")
  .add(
    HttpApiEndpoint.get("getSummary", "/call-bots/sessions/:sessionId/summary", {
      params,
      success: SummaryStatus,
      error: [SummaryNotFound, SummaryUnavailable],
    }),
    HttpApiEndpoint.post("retrySummary", "/call-bots/sessions/:sessionId/summary/retry", {
      params,
      success: OkResponse,
      error: [SummaryNotFound, SummaryNotFailed, SummaryUnavailable],
    }),
    HttpApiEndpoint.get("streamSummaryStatus", "/call-bots/sessions/:sessionId/summary/stream", {
      params,
      success: envelopedEventStream(sseEnvelope("summary_status", SummaryStatusEvent)),
      error: [SummaryUnavailable, taggedErrorBodyAt(404)],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
