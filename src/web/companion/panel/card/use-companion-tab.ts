import { useAtom } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import type { CompanionTab } from "#web/api/assistance/companion.ts"

export const NO_THREAD_TAB_KEY = "__no_thread__"

const selectedTabAtom = Atom.family((_threadId: string) => Atom.keepAlive(Atom.make<CompanionTab | null>(null)))

/** The tab that was chosen for a thread's companion. It outlasts closing the panel. */
export const useCompanionTab = (threadId: string | null) => {
  const [selectedTab, selectTab] = useAtom(selectedTabAtom(threadId ?? NO_THREAD_TAB_KEY))
  return { selectedTab, selectTab }
}
