import { randomUUID } from "node:crypto"
import type { UserId } from "#contract/common/identifiers.ts"
import type { MicrosoftConnectAttempt, MicrosoftOAuthStatus } from "#web/api/calendar/microsoft-oauth.ts"
import type { StoreDeps } from "../events.ts"
import { isoTime } from "../time.ts"
import { calendarState, FLOW_LIFE_MS } from "./calendar-round-trip.ts"

type Progress = Pick<MicrosoftConnectAttempt, "denial" | "failure" | "phase" | "settlesBy" | "watch">
type Approval = MicrosoftOAuthStatus["approval"]

export interface Attempt {
  readonly state: string
  readonly userId: UserId
  readonly returnPath: string
  readonly redirectUri: string
  readonly expires: number
  /** Set once the user has consented. */
  code: string | null
  progress: Progress
}

const NO_APPROVAL: Approval = { state: "none", requestedAt: null, approvedAt: null }
const PENDING: Progress = { phase: "pending", settlesBy: null, watch: null, failure: null, denial: null }

/** The round trips through Microsoft's consent page, and how far each user's request to their IT team has come. */
export const makeOutlookAttemptStore = ({ now }: StoreDeps) => {
  const attempts: Array<Attempt> = []
  const approvals = new Map<UserId, Approval>()

  const phaseOf = ({ expires, progress }: Attempt) =>
    progress.phase === "pending" && expires <= now() ? "expired" : progress.phase
  const latestOf = (userId: UserId) => attempts.findLast((attempt) => attempt.userId === userId)
  const approvalOf = (userId: UserId): Approval => approvals.get(userId) ?? NO_APPROVAL
  const change = (attempt: Attempt, progress: Partial<Progress>): void => {
    attempt.progress = { ...attempt.progress, ...progress }
  }

  return {
    phaseOf,
    latestOf,
    approvalOf,
    change,
    byState: (state: string) => attempts.find((attempt) => attempt.state === state),

    begin: (fields: Pick<Attempt, "redirectUri" | "returnPath" | "userId">, origin: string): Attempt => {
      const earlier = latestOf(fields.userId)
      if (earlier && phaseOf(earlier) === "pending") change(earlier, { phase: "superseded" })
      const attempt = {
        ...fields,
        state: calendarState(origin),
        expires: now() + FLOW_LIFE_MS,
        code: null,
        progress: PENDING,
      }
      attempts.push(attempt)
      return attempt
    },

    grant: (attempt: Attempt): string => (attempt.code = randomUUID()),

    requestApproval: (userId: UserId): void =>
      void approvals.set(userId, { state: "requested", requestedAt: isoTime(now()), approvedAt: null }),

    /** A consent that goes through shows that the IT team has approved. */
    confirmApproval: (userId: UserId): void => {
      const approval = approvalOf(userId)
      if (approval.state !== "requested") return
      approvals.set(userId, { ...approval, state: "confirmed", approvedAt: isoTime(now()) })
    },

    toWire: (attempt: Attempt): MicrosoftConnectAttempt => ({
      ...attempt.progress,
      state: attempt.state,
      phase: phaseOf(attempt),
      returnPath: attempt.returnPath,
      expiresAt: isoTime(attempt.expires),
      serverNow: isoTime(now()),
    }),
  }
}
