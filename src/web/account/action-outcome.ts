/** How an action ended. "pending": this page can't finish it, such as an OAuth flow that began in another tab. */
export type ActionOutcome =
  | { readonly _tag: "success" }
  | { readonly _tag: "pending" }
  | { readonly _tag: "failure"; readonly error: string }

export const OUTCOME_SUCCESS: ActionOutcome = { _tag: "success" }
export const OUTCOME_PENDING: ActionOutcome = { _tag: "pending" }
export const outcomeFailure = (message: string): ActionOutcome => ({ _tag: "failure", error: message })
