/** How an action ended. It is pending when it can't conclude on this page, as an OAuth return of another tab can't. */
export type ActionOutcome =
  | { readonly _tag: "success" }
  | { readonly _tag: "pending" }
  | { readonly _tag: "failure"; readonly error: string }

export const OUTCOME_SUCCESS: ActionOutcome = { _tag: "success" }
export const OUTCOME_PENDING: ActionOutcome = { _tag: "pending" }
export const outcomeFailure = (message: string): ActionOutcome => ({ _tag: "failure", error: message })
