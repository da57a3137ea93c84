import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import type { SettingOption } from "./setting-controls.tsx"

export type AutoJoinScope = Exclude<AutoJoinMode, "off">

/** The scope that is shown as chosen, and that switching auto-join on asks for. */
export const autoJoinScopeOf = (mode: AutoJoinMode | null): AutoJoinScope =>
  mode === "external_only" ? mode : "all_meetings"

const scopeOptions = (all: string, externalOnly: string): ReadonlyArray<SettingOption<AutoJoinScope>> => [
  { value: "all_meetings", label: "All meetings", description: all },
  { value: "external_only", label: "External meetings only", description: externalOnly },
]

export const externalOnlyAutoJoinPolicyHelper = (domain: string): string =>
  `Orvo only auto-joins meetings where at least one attendee is outside ${domain}. Internal-only meetings are skipped.`

export const externalOnlyAutoJoinSummary = (domain: string): string =>
  `Orvo will only auto-join meetings with at least one attendee outside ${domain}.`

export const externalOnlyAutoJoinHelper = (domain: string): string =>
  `Orvo joins meetings with at least one attendee outside ${domain}.`

export const autoJoinModeOptions = (domain: string) =>
  scopeOptions("Orvo auto-joins every meeting with a conferencing link.", externalOnlyAutoJoinPolicyHelper(domain))

export const desktopAutoJoinScopeOptions = (domain: string) =>
  scopeOptions("Orvo joins every meeting on your calendar, internal and external.", externalOnlyAutoJoinHelper(domain))

export const autoJoinChangeToast = (mode: AutoJoinMode, domain: string) =>
  ({
    off: {
      title: "Auto-join disabled",
      description: "Orvo will stop auto-joining future meetings. Meetings already in progress won't be affected.",
    },
    all_meetings: {
      title: "Auto-join enabled",
      description: "Orvo will auto-join your future meetings with a meeting link.",
    },
    external_only: {
      title: "Auto-join set to external meetings only",
      description: externalOnlyAutoJoinSummary(domain),
    },
  })[mode]
