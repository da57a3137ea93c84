import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Option } from "effect"
import { AsyncResult, Atom, type AtomRegistry } from "effect/reactivity"
import { use } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import type { ThreadNav } from "#web/api/threads/thread-nav.ts"
import { THREAD_PINS_REACTIVITY_KEYS, threadNavQuery } from "../thread-queries.ts"

/** What the user asked for, shown until the backend's list can know of it. */
interface PinOverride {
  readonly pinned: boolean
  readonly inFlight: boolean
  /** The list that was held when the request succeeded. The next one ends the override. */
  readonly basis?: ThreadNav["pinned"] | undefined
}

const pinOverridesAtom = Atom.keepAlive(Atom.make<ReadonlyMap<string, PinOverride>>(new Map()))

/** Each thread's last request, as a promise that never rejects. */
const pinRequestChainAtom = Atom.keepAlive(Atom.make(() => new Map<string, Promise<unknown>>()))

const pinnedListOf = (result: AsyncResult.AsyncResult<ThreadNav, unknown>) =>
  Option.getOrUndefined(AsyncResult.value(result))?.pinned

const threadPinnedAtom = Atom.family((threadId: string) =>
  Atom.make((get): boolean => {
    const list = pinnedListOf(get(threadNavQuery))
    const override = get(pinOverridesAtom).get(threadId)
    if (override && (override.inFlight || override.basis === list)) return override.pinned
    return list?.some(({ id }) => id === threadId) ?? false
  }),
)

/** One thread's requests leave one after another: sent together, an unpin could overtake its pin. */
const sendInTurn = (registry: AtomRegistry.AtomRegistry, id: string, pinned: boolean): Promise<unknown> => {
  const chain = registry.get(pinRequestChainAtom)
  const send = ApiClient.mutation(ThreadNavGroup, pinned ? "pinThread" : "unpinThread")
  const request = Promise.resolve(chain.get(id)).then(() =>
    send({ path: { id }, reactivityKeys: THREAD_PINS_REACTIVITY_KEYS }),
  )
  chain.set(id, Promise.allSettled([request]))
  return request
}

const setThreadPinned = async (registry: AtomRegistry.AtomRegistry, threadId: string, pinned: boolean) => {
  const own: PinOverride = { pinned, inFlight: true }
  /** Leaves the override of a later click alone. */
  const replaceOwn = (next: PinOverride | null) =>
    registry.update(pinOverridesAtom, (overrides) => {
      if (overrides.get(threadId) !== own) return overrides
      const changed = new Map(overrides)
      if (next) changed.set(threadId, next)
      else changed.delete(threadId)
      return changed
    })

  registry.update(pinOverridesAtom, (overrides) => new Map(overrides).set(threadId, own))
  try {
    await sendInTurn(registry, threadId, pinned)
  } catch (error) {
    replaceOwn(null)
    throw error
  }
  replaceOwn({ pinned, inFlight: false, basis: pinnedListOf(registry.get(threadNavQuery)) })
}

export const useThreadPin = (threadId: string) => {
  const registry = use(RegistryContext)
  return {
    pinned: useAtomValue(threadPinnedAtom(threadId)),
    setPinned: (pinned: boolean): Promise<void> => setThreadPinned(registry, threadId, pinned),
  }
}
