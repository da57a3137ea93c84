import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { textUpTo } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { MAX_SIGNER_NAME_LENGTH, TermsAcceptance, TermsStatus } from "./terms.ts"

export class TermsAcceptanceGroup extends HttpApiGroup.make("termsAcceptance")
  .add(
    HttpApiEndpoint.get("getTermsStatus", "/terms/status", { success: TermsStatus }),
    HttpApiEndpoint.post("acceptTerms", "/terms/accept", {
      payload: Schema.Struct({ signerName: textUpTo(MAX_SIGNER_NAME_LENGTH) }),
      success: TermsAcceptance,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
