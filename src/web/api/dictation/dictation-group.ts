import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { DictationRateLimited, DictationTicket, DictationUnavailable } from "./dictation.ts"

export class DictationGroup extends HttpApiGroup.make("dictation")
  .add(
    HttpApiEndpoint.post("startDictationSession", "/dictation/session", {
      success: DictationTicket,
      error: [DictationRateLimited, DictationUnavailable],
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
