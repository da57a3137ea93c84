import { RegistryContext } from "@effect/atom-react"
import { use, useEffectEvent, useLayoutEffect, useMemo, useSyncExternalStore } from "react"
import { makeTurnEngine, type TurnOwnerOptions } from "./turn-engine.ts"

export interface AgentStreamOptions extends TurnOwnerOptions {
  readonly threadId: string
  /** Look for a running generation when the thread opens. A later change of this value does nothing. */
  readonly checkActiveGeneration?: boolean | undefined
}

/**
 * The assistant's turn in one thread. It holds no messages, and reports each turn's end to its owner. A token doesn't
 * render the owner: `streamedContent` is a handle that `useStreamedContent` reads.
 */
export const useAgentStream = ({ checkActiveGeneration = false, threadId, ...options }: AgentStreamOptions) => {
  const registry = use(RegistryContext)
  const engine = useMemo(() => makeTurnEngine(registry, threadId), [registry, threadId])
  useLayoutEffect(() => engine.setOptions(options))

  const checksAtOnce = useEffectEvent(() => checkActiveGeneration)
  // A layout effect, so that no event of the previous thread arrives once the next one is drawn.
  useLayoutEffect(() => engine.start(checksAtOnce()), [engine])

  const status = useSyncExternalStore(engine.status.subscribe, engine.status.get)
  return useMemo(() => ({ ...status, streamedContent: engine.streamedContent, ...engine.operations }), [engine, status])
}

export type AgentStream = ReturnType<typeof useAgentStream>
