import { Option } from "effect"

export interface StaleGuard<T> {
  /** Makes the token the current one, so that every earlier one is stale. */
  readonly issue: (token: T) => T
  readonly isCurrent: (token: T) => boolean
  readonly current: () => Option.Option<T>
  readonly clear: () => void
}

/** Lets slow work detect that a newer request has replaced it. Tokens are compared by identity. */
export const makeStaleGuard = <T>(): StaleGuard<T> => {
  let owner = Option.none<T>()
  return {
    issue: (token) => {
      owner = Option.some(token)
      return token
    },
    isCurrent: (token) => Option.isSome(owner) && owner.value === token,
    current: () => owner,
    clear: () => void (owner = Option.none()),
  }
}
