import { useState } from "react"
import { useTeamPersona } from "#web/account/team-persona.ts"
import type { SettingsNavPersona } from "#web/settings/section-registry.ts"

/**
 * The signed-in user's role in a team. It is reloaded when the user returns to the tab. If that fails, the last value
 * stays: otherwise the open section would disappear, with everything typed into it.
 */
export const useNavPersona = (): SettingsNavPersona => {
  const { persona, status } = useTeamPersona()
  const [known, setKnown] = useState(persona)
  if (status !== "failed" && persona !== known) setKnown(persona)
  return known.kind === "team" ? `team-${known.role}` : "standard"
}
