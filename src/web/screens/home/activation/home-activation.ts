import type { PromptKey } from "../starter-prompts.ts"

/** From this many recorded calls on, nothing is held back. */
export const ACTIVATED_CALL_COUNT = 3

/** The recorded calls after which each prompt is offered. */
export const STARTER_PROMPT_UNLOCKS: ReadonlyArray<{ readonly key: PromptKey; readonly callCount: number }> = [
  { key: "research_prospect", callCount: 0 },
  { key: "debrief_last_call", callCount: 1 },
  { key: "daily_rollup", callCount: ACTIVATED_CALL_COUNT },
]

const lockLabel = (callCount: number): string => (callCount === 1 ? "After 1 call" : `After ${callCount} calls`)

/** What the desktop app's home offers to somebody with this many recorded calls. */
export const homeActivation = (count: number) => {
  const isActivated = count >= ACTIVATED_CALL_COUNT
  return {
    effectiveCompletedCallCount: count,
    chatInputVisible: count >= 1,
    sectionTitle: isActivated ? "Get started" : "As Orvo learns…",
    sectionSubtitle: isActivated ? undefined : "The more we work together, the more I help you close.",
    prompts: STARTER_PROMPT_UNLOCKS.map(({ callCount, key }) => ({
      key,
      lockLabel: count >= callCount ? null : lockLabel(callCount),
    })),
  }
}

export type HomeActivation = ReturnType<typeof homeActivation>

export const ACTIVATION_STATES = ["new", "first_call", "activated"] as const
export type ActivationState = (typeof ACTIVATION_STATES)[number]

export const activationState = (count: number): ActivationState => {
  if (count < 1) return "new"
  return count < ACTIVATED_CALL_COUNT ? "first_call" : "activated"
}

/** The fewest calls that a state stands for. */
export const ACTIVATION_FLOOR_COUNTS: Readonly<Record<ActivationState, number>> = {
  new: 0,
  first_call: 1,
  activated: ACTIVATED_CALL_COUNT,
}
