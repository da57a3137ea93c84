import { useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { useAutomationsEnabled } from "#web/automations/automations-switch.ts"
import { codeOnDemand } from "#web/base/code-on-demand.tsx"
import type { PinnedItemRow } from "../sidebar/sidebar-nav-model.ts"

// Everything that the shell needs from the automations room. Its code and endpoints load only for users who have the
// flag.
const { useCode } = codeOnDemand(() => import("./shell-automations.tsx"))

const useAutomationsCode = () =>
  useCode(useAutomationsEnabled(), (error) => console.error("Loading automations failed", { error: String(error) }))

/** Mounted once. It stays mounted when the flag turns off, to discard deletions that can still be undone. */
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
