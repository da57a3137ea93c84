/*
 * Holds the pain points a user can pick from; the step draws them in this order.
 */
import type { PainPoint } from "#web/api/onboarding/onboarding.ts"

export interface PainPointOption {
  /**
   * Sent to the backend and kept in the stored progress, so it must be a value the API knows; the
   * label is only shown.
   */
  readonly id: PainPoint
  readonly label: string
  readonly icon: string
}

/**
 * An id may appear only once, since it is the React key and marks the choice.
 */
export const PAIN_POINT_OPTIONS: ReadonlyArray<PainPointOption> = [
  {
    id: "self_when_call_goes_sideways",
    label: "I'm on my own when a call goes sideways",
    icon: "ph:lightning",
  },
  {
    id: "stumped_on_technical_questions",
    label: "I get stumped with technical or product questions",
    icon: "ph:question",
  },
  { id: "miss_key_details", label: "I miss key details and action items during calls", icon: "ph:note" },
  { id: "post_call_followups", label: "I spend too much time on post-call follow-ups", icon: "ph:envelope" },
  { id: "underprepared_for_calls", label: "I walk into calls without enough preparation", icon: "ph:list-checks" },
  {
    id: "deal_context_across_accounts",
    label: "I struggle to keep deal context straight across accounts",
    icon: "ph:head-circuit",
  },
]
