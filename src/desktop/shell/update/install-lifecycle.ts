export const MAX_RETRIES = 3

export const installRetryBackoff = (attempt: number): number => 1000 * 2 ** (attempt - 1)

export interface InstallRetryPolicy {
  /** Returns the number of failures since the last reset, including this one. */
  readonly recordFailure: () => number
  readonly resetBudget: () => void
}

export const makeInstallRetryPolicy = (): InstallRetryPolicy => {
  let failures = 0
  return { recordFailure: () => ++failures, resetBudget: () => void (failures = 0) }
}

export type InstallState =
  | { readonly _tag: "Idle" | "Requested" | "Exhausted" }
  | { readonly _tag: "Healing"; readonly userInitiated: boolean; readonly budgetSpent: boolean }

type InstallDecision = { readonly _tag: "Ignore" | "GiveUp" } | { readonly _tag: "Heal"; readonly attempt: number }

export interface InstallLifecycle {
  readonly state: () => InstallState
  readonly requestInstall: () => void
  readonly onError: (hasStaged: boolean) => InstallDecision
  readonly requestRetry: (hasStaged: boolean) => InstallDecision
  readonly supersededByNewArtifact: () => void
  readonly healSettled: () => void
}

export const hasGivenUp = (state: InstallState): boolean =>
  state._tag === "Exhausted" || (state._tag === "Healing" && state.budgetSpent)

const IGNORE: InstallDecision = { _tag: "Ignore" }

/**
 * Tracks the installation of a staged update on macOS. The update service has a single error event, so an error counts
 * as a failed installation only after one was requested.
 */
export const makeInstallLifecycle = ({ recordFailure, resetBudget }: InstallRetryPolicy): InstallLifecycle => {
  let state: InstallState = { _tag: "Idle" }

  const heal = (attempt: number, userInitiated: boolean): InstallDecision => {
    state = { _tag: "Healing", userInitiated, budgetSpent: false }
    return { _tag: "Heal", attempt }
  }

  return {
    state: () => state,
    requestInstall: () => void (state = { _tag: "Requested" }),
    onError: (hasStaged) => {
      if (!hasStaged || state._tag === "Idle" || state._tag === "Exhausted") return IGNORE
      const failures = recordFailure()
      if (failures <= MAX_RETRIES) return state._tag === "Healing" ? IGNORE : heal(failures, false)
      state = state._tag === "Healing" ? { ...state, budgetSpent: true } : { _tag: "Exhausted" }
      return { _tag: "GiveUp" }
    },
    requestRetry: (hasStaged) => {
      if (!hasStaged || state._tag === "Healing") return IGNORE
      resetBudget()
      return heal(1, true)
    },
    supersededByNewArtifact: () => {
      resetBudget() // The failures belong to another release.
      state = { _tag: "Idle" }
    },
    healSettled: () => {
      if (state._tag === "Healing") state = { _tag: state.budgetSpent ? "Exhausted" : "Requested" }
    },
  }
}
