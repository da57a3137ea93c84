import { getAnalytics } from "../analytics/analytics.ts"
import { usePersistedBoolean } from "./use-persisted-value.ts"

export const RAIL_SECTIONS = {
  thread: ["context", "artifacts", "sources"],
  workspace: ["context", "artifacts"],
} as const

export type RailScope = keyof typeof RAIL_SECTIONS
export type RailSectionId = (typeof RAIL_SECTIONS)[RailScope][number]

const useSection = (scope: RailScope, section: RailSectionId) =>
  usePersistedBoolean(`rail:${section}:${scope}`, {
    defaultValue: true,
    onToggle: () => getAnalytics().trackEvent("app_shell.rail.section_toggled", { scopeType: scope, section }),
  })

/** Which sections of the right rail are open. Each scope remembers its own. */
export const useRailSections = (scope: RailScope) => {
  const sections = {
    context: useSection(scope, "context"),
    artifacts: useSection(scope, "artifacts"),
    sources: useSection(scope, "sources"),
  }
  return {
    isOpen: (section: RailSectionId): boolean => sections[section].value,
    toggle: (section: RailSectionId): void => sections[section].toggle(),
  }
}
