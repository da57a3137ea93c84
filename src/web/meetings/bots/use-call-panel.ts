import { RegistryContext, useAtomValue } from "@effect/atom-react"
import type { AtomRegistry } from "effect/reactivity"
import { use, useMemo } from "react"
import { callBotSessionsAtom, liveSessionsByPriority } from "./call-bot-sessions.ts"
import {
  callPanelAtom,
  callPanelInitialTabAtom,
  type CallPanelTab,
  dismissedPanelSessionsAtom,
} from "./call-panel-state.ts"

const makePanelActions = (registry: AtomRegistry.AtomRegistry) => {
  const clearInitialTab = (): void => registry.set(callPanelInitialTabAtom, null)
  const hide = (): void => {
    registry.set(callPanelAtom, null)
    clearInitialTab()
  }
  return {
    clearInitialTab,
    hide,
    isDismissed: (sessionId: string): boolean => registry.get(dismissedPanelSessionsAtom).has(sessionId),

    open: (sessionId: string, threadId: string, initialTab?: CallPanelTab): void => {
      registry.update(dismissedPanelSessionsAtom, (ids) => new Set([...ids].filter((id) => id !== sessionId)))
      if (initialTab) registry.set(callPanelInitialTabAtom, initialTab)
      registry.set(callPanelAtom, { sessionId, threadId })
    },

    /** Unlike `hide`, it keeps this session's panel from opening again by itself. */
    close: (): void => {
      const panel = registry.get(callPanelAtom)
      if (panel) registry.update(dismissedPanelSessionsAtom, (ids) => new Set([...ids, panel.sessionId]))
      hide()
    },
  }
}

/** The call side panel, and the bot session that matters most now. */
export const useCallPanel = () => {
  const registry = use(RegistryContext)
  const actions = useMemo(() => makePanelActions(registry), [registry])
  const panel = useAtomValue(callPanelAtom)
  const [active] = liveSessionsByPriority(useAtomValue(callBotSessionsAtom))
  return {
    ...actions,
    sessionId: panel?.sessionId ?? null,
    isOpen: panel !== null,
    isOpenForThread: (threadId: string): boolean => panel?.threadId === threadId,
    initialTab: useAtomValue(callPanelInitialTabAtom),
    activeSessionId: active?.id ?? null,
    activeCallThreadId: active?.threadId ?? null,
  }
}
