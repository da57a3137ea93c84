import { useState } from "react"
import { useTeamPersona } from "#web/account/team-persona.ts"
import type { SettingsNavPersona } from "#web/settings/section-registry.ts"

/**
 * The signed-in user's place in a team. It is read again when the user returns to the tab, and the last answer stands if
 * that fails: the open section, with whatever has been typed into it, would disappear otherwise.
 */
export const useNavPersona = (): SettingsNavPersona => {
  const { persona, status } = useTeamPersona()
  const [known, setKnown] = useState(persona)
  if (status !== "failed" && persona !== known) setKnown(persona)
  return known.kind === "team" ? `team-${known.role}` : "standard"
}
