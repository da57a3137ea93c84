import { Context } from "effect"
import { HttpApiMiddleware, HttpApiSchema } from "effect/http-api"
import { InvitationLinkUnavailable, InvitationRateLimitExceeded } from "./invitation-errors.ts"
import type { Invitation } from "./invitation.ts"

const LinkUnavailable = InvitationLinkUnavailable.pipe(
  HttpApiSchema.asNoContent({ decode: () => new InvitationLinkUnavailable() }),
  HttpApiSchema.status(404),
)

/** The invitation for the token in the request. */
export class PresentedInvitation extends Context.Service<PresentedInvitation, Invitation>()(
  "orvo/api/PresentedInvitation",
) {}

/** Checks the invitation for the token in the path, and the user who created it. */
export class InvitationCreatorGate extends HttpApiMiddleware.Service<
  InvitationCreatorGate,
  { provides: PresentedInvitation }
>()("orvo/api/InvitationCreatorGate", { error: LinkUnavailable }) {}

export class InvitationPreviewRateLimit extends HttpApiMiddleware.Service<InvitationPreviewRateLimit>()(
  "orvo/api/InvitationPreviewRateLimit",
  { error: InvitationRateLimitExceeded },
) {}

/** The same check for a token in the body. */
export class InvitationResolveCreatorGate extends HttpApiMiddleware.Service<InvitationResolveCreatorGate>()(
  "orvo/api/InvitationResolveCreatorGate",
  { error: LinkUnavailable },
) {}

export class InvitationResolveRateLimit extends HttpApiMiddleware.Service<InvitationResolveRateLimit>()(
  "orvo/api/InvitationResolveRateLimit",
  { error: InvitationRateLimitExceeded },
) {}
