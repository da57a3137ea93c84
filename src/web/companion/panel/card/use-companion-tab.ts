import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { use, useCallback } from "react"
import type { CompanionTab } from "#web/api/assistance/companion.ts"

export const NO_THREAD_TAB_KEY = "__no_thread__"

interface Selection {
  readonly tab: Exclude<CompanionTab, "summary"> | null
  /** The call whose summary stands in that tab's place. The thread's next call has none yet, and begins on the tab. */
  readonly summarizedSessionId: string | null
}

const selectionAtom = Atom.family((_threadId: string) =>
  Atom.keepAlive(Atom.make<Selection>({ tab: null, summarizedSessionId: null })),
)

/** The tab that was selected for a thread's companion. It outlasts closing the panel. */
export const useCompanionTab = (threadId: string | null, sessionId: string) => {
  const registry = use(RegistryContext)
  const atom = selectionAtom(threadId ?? NO_THREAD_TAB_KEY)
  const { summarizedSessionId, tab } = useAtomValue(atom)
  const selectTab = useCallback(
    (next: CompanionTab): void =>
      registry.update(atom, (held) =>
        next === "summary" ? { ...held, summarizedSessionId: sessionId } : { tab: next, summarizedSessionId: null },
      ),
    [atom, registry, sessionId],
  )
  return { selectedTab: summarizedSessionId === sessionId ? "summary" : tab, selectTab }
}
