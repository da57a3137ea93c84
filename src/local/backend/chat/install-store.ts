import { randomUUID } from "node:crypto"
import type { Member } from "../connectors/connector-store.ts"
import { newState } from "../connectors/consent-store.ts"
import type { StoreDeps } from "../events.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"

const INSTALL_LIFE_MS = 10 * MINUTE_MS
const SHARED_LINK_LIFE_MS = 7 * DAY_MINUTES * MINUTE_MS

/** An OAuth flow that installs the bot in a Slack workspace. */
export interface Install {
  readonly member: Member
  readonly returnPath: string
  /** Null for a shared link: no Orvo page is waiting for the result, so the consent itself completes the install. */
  readonly redirectUri: string | null
  readonly expires: number
  /** Set when an admin has consented. */
  code?: string
}

/** The pending installs, by OAuth state. */
export const makeInstallStore = ({ now }: StoreDeps) => {
  const installs = new Map<string, Install>()

  const byState = (state: string): Install | undefined => {
    const install = installs.get(state)
    return install && install.expires > now() ? install : undefined
  }

  return {
    byState,

    /** Returns the state, which contains the origin to which the callback page passes the result on. */
    begin: (install: Omit<Install, "expires">, origin: string): string => {
      const state = newState("", origin)
      const life = install.redirectUri === null ? SHARED_LINK_LIFE_MS : INSTALL_LIFE_MS
      installs.set(state, { ...install, expires: now() + life })
      return state
    },

    grant: (install: Install): string => (install.code = randomUUID()),

    end: (state: string): void => void installs.delete(state),

    /** The install, or undefined if anything doesn't match. A state can be redeemed only once. */
    redeem: (member: Member, state: string, code: string): Install | undefined => {
      const install = byState(state)
      if (install?.member.id !== member.id) return undefined
      installs.delete(state)
      return install.code === code && install.member.organizationId === member.organizationId ? install : undefined
    },
  }
}
