import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useAutomationsEnabled } from "#web/automations/automations-switch.ts"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import type { PinnedItemRow } from "../sidebar/sidebar-nav-model.ts"

// All that the shell needs of automations. Their code and contract are fetched only for users who have the flag.
const { useCode } = codeOnDemand(() => import("./shell-automations.tsx"))

const useAutomationsCode = () =>
  useCode(useAutomationsEnabled(), (error) => console.error("Loading automations failed", { error: String(error) }))

/** Mounted once. It stays when the flag turns off, to forget the deletions that still wait. */
export const AutomationsHost = () => {
  const code = useAutomationsCode()
  return code && <code.AutomationsLiveSync />
}

const noRowsAtom = Atom.readable((): ReadonlyArray<PinnedItemRow> => [])

/** The sidebar's `pinnedAutomations`. */
export const usePinnedAutomationRows = (): ReadonlyArray<PinnedItemRow> => {
  const code = useAutomationsCode()
  return useAtomValue(useAutomationsEnabled() && code ? code.pinnedAutomationRowsAtom : noRowsAtom)
}
