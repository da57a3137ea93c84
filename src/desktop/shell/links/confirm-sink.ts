import type { ExternalLinkConfirmPayload } from "#contract/shell/external-link.ts"
import { type ExternalOpenVia, hostForLog } from "./external-open-decision.ts"

export const MAX_PENDING_CONFIRMS = 64

export type ConfirmDropReason = "queue-at-capacity" | "orphaned-on-recovery"

interface PendingQuestion {
  readonly url: string
  readonly via: ExternalOpenVia
}

export interface ConfirmSinkDeps {
  readonly pushConfirm: (question: ExternalLinkConfirmPayload) => void
  readonly onDrop: (host: string, via: ExternalOpenVia, reason: ConfirmDropReason) => void
  readonly mintToken: () => string
}

export interface ConfirmSink {
  readonly requestConfirm: (url: string, via: ExternalOpenVia) => void
  /** A token can be redeemed once. */
  readonly redeemToken: (token: string) => PendingQuestion | undefined
  readonly discardToken: (token: string) => void
  /**
   * The newest question, for a page that has loaded since. The older ones will never be shown again, so they are dropped.
   */
  readonly recoverPending: () => ExternalLinkConfirmPayload | undefined
}

/** The links about which the user is being asked. A page answers with a token, so it can't confirm a link of its own. */
export const makeConfirmSink = ({ mintToken, onDrop, pushConfirm }: ConfirmSinkDeps): ConfirmSink => {
  const pending = new Map<string, PendingQuestion>()
  let recoveryArmed = false

  const drop = (questions: Iterable<readonly [string, PendingQuestion]>, reason: ConfirmDropReason): void => {
    for (const [token, { url, via }] of questions) {
      pending.delete(token)
      onDrop(hostForLog(url), via, reason)
    }
  }

  return {
    requestConfirm: (url, via) => {
      const token = mintToken()
      if (pending.size >= MAX_PENDING_CONFIRMS) drop([...pending].slice(0, 1), "queue-at-capacity")
      pending.set(token, { url, via })
      recoveryArmed = true
      pushConfirm({ url, token })
    },
    redeemToken: (token) => {
      const question = pending.get(token)
      pending.delete(token)
      return question
    },
    discardToken: (token) => void pending.delete(token),
    recoverPending: () => {
      const older = [...pending]
      const newest = older.pop()
      if (!newest) return undefined
      if (recoveryArmed) drop(older, "orphaned-on-recovery")
      recoveryArmed = false
      const [token, { url }] = newest
      return { url, token }
    },
  }
}
