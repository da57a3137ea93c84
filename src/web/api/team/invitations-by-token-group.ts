import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { PathText } from "../common/fields.ts"
import { closedInvitationErrors, InvitationViewFailed } from "./invitation-errors.ts"
import { InvitationCreatorGate, InvitationPreviewRateLimit } from "./invitation-gates.ts"
import { InvitationPreview } from "./invitation.ts"

/** What an invitee sees before signing in. The middleware that is added last runs first. */
export class InvitationsByTokenGroup extends HttpApiGroup.make("invitationsByToken")
  .add(
    HttpApiEndpoint.get("previewInvitationByToken", "/invitations/by-token/:token", {
      params: { token: PathText },
      success: InvitationPreview,
      error: [...closedInvitationErrors, InvitationViewFailed],
    }),
  )
  .middleware(InvitationPreviewRateLimit)
  .middleware(InvitationCreatorGate)
  .prefix(API_V1_PREFIX) {}
