/*
 * Declares the endpoints that read and update the user's personality settings at one path. The
 * update answers with the same record as the read, so a client can replace its copy without a
 * second request.
 */
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { Authorization } from "../common/authorization.ts"
import { PersonalityDimensions, PersonalityDimensionsUpdate } from "./personality.ts"

export class PersonalityGroup extends HttpApiGroup.make("personality")
  .add(
    HttpApiEndpoint.get("getPersonalitySettings", "/personality/settings", { success: PersonalityDimensions }),
    HttpApiEndpoint.put("updatePersonalitySettings", "/personality/settings", {
      payload: PersonalityDimensionsUpdate,
      success: PersonalityDimensions,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
