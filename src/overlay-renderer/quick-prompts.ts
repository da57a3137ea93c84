import type { PromptKind } from "#contract/overlay/quick-prompt.ts"
import { OVERLAY_ICONS } from "./overlay-icons.ts"

export const PROMPT_LABEL: Readonly<Record<PromptKind, string>> = {
  coaching: "What should I say?",
  recap: "Catch me up",
}

export const PROMPT_ICON: Readonly<Record<PromptKind, string>> = {
  coaching: OVERLAY_ICONS.question,
  recap: OVERLAY_ICONS.history,
}
