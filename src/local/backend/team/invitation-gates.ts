/*
 * Builds the layer that guards invitation links before their handlers run. Two gates look up the
 * presented token and fail if the link is unavailable, and two rate limits count its uses. Each
 * pair has one member that reads the token from the path and one that reads it from the request
 * body.
 */
import { Context, Effect, Layer } from "effect"
import { HttpRouter, HttpServerRequest } from "effect/http"
import { InvitationLinkUnavailable, InvitationRateLimitExceeded } from "#web/api/team/invitation-errors.ts"
import {
  InvitationCreatorGate,
  InvitationPreviewRateLimit,
  InvitationResolveCreatorGate,
  InvitationResolveRateLimit,
  PresentedInvitation,
} from "#web/api/team/invitation-gates.ts"
import { InvitationToken } from "#web/api/team/invitation.ts"
import { Backend } from "../services.ts"
import { MINUTE_MS } from "../time.ts"
import { adminsOf } from "./organizations.ts"
import { makeRateLimit } from "./rate-limit.ts"

/**
 * Applies to each token, not to each visitor.
 */
export const LINK_USES_PER_MINUTE = 30

const tokenInPath = Effect.map(HttpRouter.params, ({ token = "" }) => token)

/** A missing token is refused like an unknown one. */
const tokenInBody = HttpServerRequest.schemaBodyJson(InvitationToken).pipe(
  Effect.match({ onSuccess: ({ token }) => token, onFailure: () => "" }),
)

/** The checks of an invitation link that don't require a sign-in. */
export const InvitationGatesLive = Layer.effectContext(
  Effect.gen(function* () {
    const { world } = yield* Backend
    const { invitations } = world.team

    /** Looks up the invitation. Its link doesn't work if the sender is no longer an admin. */
    const presented = Effect.fnUntraced(function* (token: string) {
      const invitation = invitations.byToken(token)
      if (!invitation) return yield* new InvitationLinkUnavailable()
      // Compares with `senderId`, not `invitedByUserId`, so a resend by another admin makes the
      // link depend on that admin instead.
      const isVouchedFor = adminsOf(world, invitation.organizationId).some(({ id }) => id === invitation.senderId)
      // Only open invitations need a current admin behind them. One that was accepted, revoked or
      // has expired still passes, so that its status can be shown.
      if (invitations.isOpen(invitation) && !isVouchedFor) return yield* new InvitationLinkUnavailable()
      return invitations.toWire(invitation)
    })

    const limited = <R>(token: Effect.Effect<string, never, R>) => {
      const tooMany = new InvitationRateLimitExceeded({ message: "Too many attempts." })
      // The limit is created when `limited` is called, not for each request, so its count lasts.
      // Preview and resolve call it separately and don't share a count.
      const check = Effect.filterOrFail(token, makeRateLimit(world.now, LINK_USES_PER_MINUTE, MINUTE_MS), () => tooMany)
      // The check runs first, and the handler doesn't run if it fails.
      return <A, E, R2>(handler: Effect.Effect<A, E, R2>) => Effect.andThen(check, handler)
    }

    // This gate passes the invitation on to its handler as `PresentedInvitation`. The resolve gate
    // below only checks that the lookup succeeds and drops the result.
    return Context.make(InvitationCreatorGate, (handler) =>
      Effect.provideServiceEffect(handler, PresentedInvitation, Effect.flatMap(tokenInPath, presented)),
    ).pipe(
      Context.add(InvitationResolveCreatorGate, (handler) =>
        Effect.andThen(Effect.flatMap(tokenInBody, presented), handler),
      ),
      Context.add(InvitationPreviewRateLimit, limited(tokenInPath)),
      Context.add(InvitationResolveRateLimit, limited(tokenInBody)),
    )
  }),
)
