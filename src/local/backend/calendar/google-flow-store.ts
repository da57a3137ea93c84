import { createHash, randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import type { GoogleOAuthCompleteInput } from "#web/api/calendar/google-oauth.ts"
import type { StoreDeps } from "../events.ts"
import { calendarState, FLOW_LIFE_MS } from "./calendar-round-trip.ts"

export interface GoogleFlow {
  readonly userId: UserId
  readonly codeChallenge: string
  readonly redirectUri: string
  readonly expires: number
  /** Set once the user has consented. */
  code?: string
}

/** The round trips through Google's consent page, keyed by their OAuth state. */
export const makeGoogleFlowStore = ({ now }: StoreDeps) => {
  const flows = new Map<string, GoogleFlow>()
  const byState = (state: string): GoogleFlow | undefined => {
    const flow = flows.get(state)
    return flow && flow.expires > now() ? flow : undefined
  }

  return {
    byState,

    begin: (flow: Omit<GoogleFlow, "expires">, origin: string): string => {
      const state = calendarState(origin)
      flows.set(state, { ...flow, expires: now() + FLOW_LIFE_MS })
      return state
    },

    grant: (flow: GoogleFlow): string => (flow.code = randomUUID()),

    /** Whether the code and the PKCE verifier match the flow. A state can be redeemed only once. */
    redeem: (userId: UserId, { code, codeVerifier, state }: GoogleOAuthCompleteInput): boolean => {
      const flow = byState(state)
      if (flow?.userId !== userId) return false
      flows.delete(state)
      return flow.code === code && flow.codeChallenge === createHash("sha256").update(codeVerifier).digest("base64url")
    },
  }
}
