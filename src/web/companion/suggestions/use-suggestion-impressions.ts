import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useEffect } from "react"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

export const IMPRESSION_MEMORY_LIMIT = 512

/** The suggestions that have been reported, so that one shown in two views counts once. */
const impressionsAtom = Atom.keepAlive(
  Atom.make(() => ({ presentedSuggestionIds: new Set<string>(), surfacedSuggestionIds: new Set<string>() })),
)

/** False for an id that is known. One that is still shown is never dropped to make room: it would be reported again. */
export const rememberImpression = (memory: Set<string>, id: string, shownIds: ReadonlySet<string>): boolean => {
  if (memory.has(id)) return false
  memory.add(id)
  const oldest = memory.size > IMPRESSION_MEMORY_LIMIT ? [...memory].find((held) => !shownIds.has(held)) : undefined
  if (oldest !== undefined) memory.delete(oldest)
  return true
}

interface Options {
  readonly suggestions: ReadonlyArray<{ readonly suggestionId: string; readonly botSessionId: string }>
  readonly enabled: boolean
  /** The user can see the list; one in a hidden tab is only "presented". */
  readonly surfaceVisible: boolean
}

export const useSuggestionImpressions = ({ enabled, suggestions, surfaceVisible }: Options): void => {
  const impressions = useAtomValue(impressionsAtom)
  useEffect(() => {
    if (!enabled) return
    const shownIds = new Set(suggestions.map(({ suggestionId }) => suggestionId))
    for (const { botSessionId, suggestionId } of suggestions) {
      const about = { assist_id: suggestionId, botSessionId }
      if (rememberImpression(impressions.presentedSuggestionIds, suggestionId, shownIds)) {
        getAnalytics().trackEvent("whisper.suggestion.presented", { ...about, whisperTabActive: surfaceVisible })
      }
      if (surfaceVisible && rememberImpression(impressions.surfacedSuggestionIds, suggestionId, shownIds)) {
        getAnalytics().trackEvent("whisper.suggestion.surfaced", about)
      }
    }
  }, [enabled, impressions, suggestions, surfaceVisible])
}
