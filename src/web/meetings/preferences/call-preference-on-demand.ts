import { optionalOnDemand } from "#web/base/code-on-demand.tsx"

/** The day's meetings don't wait for the menus in their rows. */
export const CallPreferenceOnDemand = optionalOnDemand(
  async () => (await import("./call-preference-control.tsx")).CallPreferenceControl,
)
