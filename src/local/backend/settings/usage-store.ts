import type { UserId } from "#contract/common/identifiers.ts"
import type { UsageOperation } from "#web/api/usage/usage.ts"
import type { StoreDeps } from "../events.ts"
import { isoTime } from "../time.ts"

/** The local assistant uses no language model, so tokens are estimated from the text length, at a nominal price. */
const LOCAL_MODEL = { name: "orvo-local", charactersPerToken: 4, promptPrice: 2e-6, completionPrice: 10e-6 }

const tokensIn = (text: string) => Math.ceil(text.length / LOCAL_MODEL.charactersPerToken)

export interface MeteredTurn {
  readonly userId: UserId
  readonly operation: UsageOperation
  /** Everything that the assistant has read: history, context and the question. */
  readonly prompt: string
  readonly reply: string
  /** Defaults to now. */
  readonly at?: string
}

export interface UsageEntry {
  readonly userId: UserId
  readonly at: string
  readonly model: string
  readonly operation: UsageOperation
  readonly promptTokens: number
  readonly completionTokens: number
  /** In dollars. */
  readonly cost: number
}

export const makeUsageStore = ({ now }: StoreDeps) => {
  const entries: Array<UsageEntry> = []
  return {
    record: ({ at = isoTime(now()), operation, prompt, reply, userId }: MeteredTurn): UsageEntry => {
      const [promptTokens, completionTokens] = [tokensIn(prompt), tokensIn(reply)]
      const cost = promptTokens * LOCAL_MODEL.promptPrice + completionTokens * LOCAL_MODEL.completionPrice
      const entry = { userId, at, model: LOCAL_MODEL.name, operation, promptTokens, completionTokens, cost }
      entries.push(entry)
      return entry
    },
    /** The entries from `start` to `end`, both inclusive. Oldest first. */
    between: (userId: UserId, start: string, end: string): ReadonlyArray<UsageEntry> =>
      entries
        .filter((entry) => entry.userId === userId && entry.at >= start && entry.at <= end)
        .toSorted((one, other) => Date.parse(one.at) - Date.parse(other.at)),
  }
}
