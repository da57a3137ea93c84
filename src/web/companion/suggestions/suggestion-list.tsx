/*
 * Picks the list by the on-call actions flag: guidance cards without a dismiss button, or the
 * older list with its dismissed section.
 */
import { useOnCallActionsEnabled } from "#web/desktop/recording/recording-flags.ts"
import { GuidanceCardList } from "./guidance-card-list.tsx"
import { LegacySuggestionList } from "./legacy-suggestion-list.tsx"
import type { SuggestionListProps } from "./suggestion-list-model.ts"

export const SuggestionList = (props: SuggestionListProps) =>
  useOnCallActionsEnabled() ? <GuidanceCardList {...props} /> : <LegacySuggestionList {...props} />
