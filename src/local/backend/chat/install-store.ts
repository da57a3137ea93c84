import { randomUUID } from "node:crypto"
import type { Member } from "../connectors/connector-store.ts"
import { newState } from "../connectors/consent-store.ts"
import type { StoreDeps } from "../events.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"

const INSTALL_LIFE_MS = 10 * MINUTE_MS
const SHARED_LINK_LIFE_MS = 7 * DAY_MINUTES * MINUTE_MS

/** One round trip through the consent page of the workspace's bot. */
export interface Install {
  readonly member: Member
  readonly returnPath: string
  /** Null for a shared link: the admin who opens it has no tab that could complete it, so the consent itself does. */
  readonly redirectUri: string | null
  readonly expires: number
  /** Set once somebody has consented. */
  code?: string
}

/** The open installs, keyed by their OAuth state. */
export const makeInstallStore = ({ now }: StoreDeps) => {
  const installs = new Map<string, Install>()

  const byState = (state: string): Install | undefined => {
    const install = installs.get(state)
    return install && install.expires > now() ? install : undefined
  }

  return {
    byState,

    /** Answers the state, which carries the origin that the callback page must hand the result to. */
    begin: (install: Omit<Install, "expires">, origin: string): string => {
      const state = newState("", origin)
      const life = install.redirectUri === null ? SHARED_LINK_LIFE_MS : INSTALL_LIFE_MS
      installs.set(state, { ...install, expires: now() + life })
      return state
    },

    grant: (install: Install): string => (install.code = randomUUID()),

    end: (state: string): void => void installs.delete(state),

    /** The install, or undefined when anything doesn't fit. The user's first attempt uses the state up. */
    redeem: (member: Member, state: string, code: string): Install | undefined => {
      const install = byState(state)
      if (install?.member.id !== member.id) return undefined
      installs.delete(state)
      return install.code === code && install.member.organizationId === member.organizationId ? install : undefined
    },
  }
}
