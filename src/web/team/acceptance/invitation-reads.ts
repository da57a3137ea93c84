import { Effect } from "effect"
import { Atom } from "effect/reactivity"
import { ApiClient } from "#web/api/client/api-client.ts"
import { ResponseError } from "#web/api/client/failures.ts"
import { PublicApiClient } from "#web/api/client/public-api-client.ts"
import { cachedAtom } from "#web/api/client/reactivity.ts"
import type { InvitationPreview, InvitationResolution } from "#web/api/team/invitation.ts"
import { InvitationsByTokenGroup } from "#web/api/team/invitations-by-token-group.ts"
import { InvitationsInviteeGroup } from "#web/api/team/invitations-invitee-group.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { type InvitationGate, invitationGateOf, type ResolvedStatus } from "./invitation-phase.ts"

export type PreviewState =
  | { readonly kind: "preview"; readonly preview: InvitationPreview }
  | { readonly kind: "resolved"; readonly status: ResolvedStatus }
  | { readonly kind: "expired" | "invalid" | "unavailable" }

export type ResolutionState =
  | { readonly kind: "ready"; readonly resolution: InvitationResolution }
  | InvitationGate
  | { readonly kind: "unavailable" }

const TEMPORARY_FAILURES = new Set<string | null>([
  "InvitationRateLimitExceeded",
  "InvitationViewFailed",
  "RequestError",
  "ParseError",
])

const isTemporary = (error: unknown): boolean =>
  error instanceof ResponseError
    ? error.status === 429 || error.status >= 500
    : TEMPORARY_FAILURES.has(errorTagOf(error))

/** Only the tag is logged: the error itself can hold the request's URL, and with it the token. */
const logged = <const State>(message: string, error: unknown, state: State) =>
  Effect.logWarning(message).pipe(Effect.annotateLogs({ reason: errorTagOf(error) }), Effect.as(state))

const failedPreview = (error: unknown): Effect.Effect<PreviewState> => {
  const gate = invitationGateOf(error)
  if (gate?.kind === "dormant") {
    const { status } = gate
    return Effect.succeed(status === "expired" ? { kind: "expired" } : { kind: "resolved", status })
  }
  return isTemporary(error)
    ? logged("invitation_preview_unavailable", error, { kind: "unavailable" })
    : logged("invitation_preview_invalid", error, { kind: "invalid" })
}

const failedResolution = (error: unknown): Effect.Effect<ResolutionState> => {
  const gate = invitationGateOf(error)
  return gate ? Effect.succeed(gate) : logged("invitation_resolution_unavailable", error, { kind: "unavailable" })
}

/** Needs no sign-in. */
export const invitationPreviewAtom = Atom.family((token: string) =>
  PublicApiClient.call(InvitationsByTokenGroup, "previewInvitationByToken", { path: { token } }).pipe(
    Effect.map((preview): PreviewState => ({ kind: "preview", preview })),
    Effect.catch(failedPreview),
    cachedAtom,
  ),
)

/** What the invitation means for the signed-in account. */
export const invitationResolutionAtom = Atom.family((token: string) =>
  ApiClient.call(InvitationsInviteeGroup, "resolveInvitation", { payload: { token } }).pipe(
    Effect.map((resolution): ResolutionState => ({ kind: "ready", resolution })),
    Effect.catch(failedResolution),
    cachedAtom,
  ),
)
