import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { TranscriptSegmentMessage } from "#contract/capture/transcript.ts"
import { Authorization } from "../common/authorization.ts"
import { taggedErrorBodyAt } from "../common/tagged-error-body.ts"
import { envelopedEventStream, sseEnvelope } from "../streams/event-stream.ts"

/** Sends the transcript so far, then each new segment. The id is that of a bot session or a desktop recording. */
export class TranscriptRelayGroup extends HttpApiGroup.make("transcriptRelay")
  .add(
    HttpApiEndpoint.get("streamSession", "/transcript/sessions/:id/stream", {
      params: { id: UuidText },
      success: envelopedEventStream(sseEnvelope("transcript", TranscriptSegmentMessage)),
      error: [taggedErrorBodyAt(404, { except: ["TranscriptStreamFailed"] }), taggedErrorBodyAt(500)],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
