import { HttpApiEndpoint, HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { PathText } from "../common/fields.ts"
import {
  DictationRateLimited,
  DictationSessionActive,
  DictationTicketInvalid,
  DictationUnavailable,
  DictationUpgradeRequired,
} from "./dictation.ts"

/** A browser can't send a bearer token with a WebSocket: the ticket in the path is the credential. */
export class DictationStreamGroup extends HttpApiGroup.make("dictationStream")
  .add(
    HttpApiEndpoint.get("streamDictation", "/dictation/stream/:ticket", {
      params: { ticket: PathText },
      success: HttpApiSchema.Empty(101),
      error: [
        DictationTicketInvalid,
        DictationRateLimited,
        DictationSessionActive,
        DictationUpgradeRequired,
        DictationUnavailable,
      ],
    }),
  )
  .prefix(API_V1_PREFIX) {}
