/*
 * Turns deletions held in `automationRemovalsAtom` into undo offers, and sends each one when its
 * offer ends, the page closes, the hook unmounts or the user signs out. A watcher subscribes to
 * the atom and shows one toast per waiting entry; undoing drops the entry, and letting the toast
 * end flushes it. The atom is the only shared state, and callbacks compare entries by identity to
 * learn whether they still apply. Where automations are excluded, the atom is emptied instead and
 * nothing is sent.
 */
import { RegistryContext } from "@effect/atom-react"
import type { AtomRegistry } from "effect/reactivity"
import { use, useCallback, useEffect, useEffectEvent } from "react"
import { type GlobalToast, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useBeforeSignOut } from "#web/account/before-sign-out.ts"
import { currentUserSession, runInSession, sessionAccessToken } from "#web/base/auth/user-session.ts"
import { useAutomationsInclusion } from "../automations-switch.ts"
import { makeAutomationMutations } from "../client/automation-mutations.ts"
import {
  AUTOMATION_UNDO_MS,
  type AutomationRemoval,
  type AutomationRemovals,
  automationRemovalsAtom,
  dropAutomationRemoval,
  isRemovalUndoable,
  NO_REMOVALS,
} from "./automation-removals.ts"
import { flushAutomationRemoval } from "./flush-automation-removal.ts"

type Registry = AtomRegistry.AtomRegistry

const flushAll = (registry: Registry, keepaliveToken?: string) =>
  Promise.all(
    [...registry.get(automationRemovalsAtom).values()].map(({ id }) =>
      flushAutomationRemoval(registry, id, keepaliveToken),
    ),
  )

/** Offers to undo each waiting deletion, and sends it when the offer has ended. Returns the function that stops this. */
const watchRemovals = (registry: Registry, showToast: GlobalToast["showToast"]) => {
  const session = currentUserSession()
  // Keyed by the entry object, not its id: the same entry isn't offered again on a later change of
  // the atom, while deleting an automation again after an undo makes a new entry with its own
  // offer.
  const offered = new WeakSet<AutomationRemoval>()
  let isWatching = true
  /** An entry is replaced when it moves on, so an offer that ends late finds another one. */
  const isWaiting = (removal: AutomationRemoval) =>
    isWatching && registry.get(automationRemovalsAtom).get(removal.id) === removal
  /** Fetched in advance, because a closing page can't wait for a token. Held only while a deletion needs it. */
  let slot: { token?: string } | null = null

  // Dropping the entry comes before the request, so the automation is back without waiting for the
  // answer, and a later `onEnd` no longer finds the entry. Only an automation that was on is
  // switched on again.
  const undo = async (removal: AutomationRemoval) => {
    if (!isWaiting(removal)) return
    const { id, name, wasEnabled } = removal
    registry.update(automationRemovalsAtom, (removals) => dropAutomationRemoval(removals, id))
    if (!wasEnabled || (await makeAutomationMutations(registry).enable(id)).ok) return
    showToast({ variant: "error", title: `Couldn't turn on ${name}` })
  }

  const send = async (removal: AutomationRemoval) => {
    if (!isWaiting(removal)) return
    const hasFailed = await flushAutomationRemoval(registry, removal.id)
    // Watching may have stopped during the request, so this is checked again before a toast is
    // shown.
    if (hasFailed && isWatching) showToast({ variant: "error", title: `Couldn't delete ${removal.name}` })
  }

  const offerUndo = (removal: AutomationRemoval) => {
    offered.add(removal)
    showToast({
      title: `Deleted ${removal.name}`,
      undo: {
        altText: `Undo deleting ${removal.name}`,
        durationMs: AUTOMATION_UNDO_MS,
        onUndo: () => void undo(removal),
        onEnd: () => void send(removal),
      },
    })
  }

  const readToken = async () => {
    // The slot is filled before the wait, so another change of the atom doesn't start a second
    // fetch. A token that comes after the slot was cleared lands in the old object and isn't kept.
    const filling: NonNullable<typeof slot> = (slot = {})
    // Without a token the deletion leaves through the ordinary client.
    await runInSession(sessionAccessToken).then(
      (token) => (filling.token = token),
      () => {},
    )
  }

  const follow = (removals: AutomationRemovals) => {
    const undoable = [...removals.values()].filter(isRemovalUndoable)
    if (undoable.length === 0) slot = null
    else if (!slot) void readToken()
    undoable.filter((removal) => removal.phase === "waiting" && !offered.has(removal)).forEach(offerUndo)
  }

  const flushLeaving = () => void (session.hasEnded() || flushAll(registry, slot?.token))

  // Entries held from before are sent straight away. The subscription isn't immediate, so `follow`
  // runs only on later changes.
  void flushAll(registry)
  const unsubscribe = registry.subscribe(automationRemovalsAtom, follow)
  window.addEventListener("pagehide", flushLeaving)
  return ({ flush }: { readonly flush: boolean }) => {
    if (flush) flushLeaving()
    // From here the callbacks of toasts that are still open do nothing.
    isWatching = false
    unsubscribe()
    window.removeEventListener("pagehide", flushLeaving)
  }
}

const keepEmpty = (registry: Registry) =>
  registry.subscribe(automationRemovalsAtom, () => registry.set(automationRemovalsAtom, NO_REMOVALS), {
    immediate: true,
  })

/** Mounted once, by the shell, so that a deletion outlasts the page on which it was asked for. */
export const useDeferredAutomationDeletes = () => {
  const registry = use(RegistryContext)
  const { showToast } = useGlobalToast()
  const inclusion = useAutomationsInclusion()
  // Read at cleanup, so it gives the newest value: an unmount while included flushes, but a switch
  // to excluded doesn't.
  const isStillIncluded = useEffectEvent(() => inclusion === "included")

  useEffect(() => {
    if (inclusion === "excluded") return keepEmpty(registry)
    // While inclusion is unknown, entries are neither sent nor dropped.
    if (inclusion === undefined) return
    const stop = watchRemovals(registry, showToast)
    return () => stop({ flush: isStillIncluded() })
  }, [registry, showToast, inclusion])

  const sendPending = useCallback(async (): Promise<void> => {
    if (inclusion === "included") await flushAll(registry)
    else registry.set(automationRemovalsAtom, NO_REMOVALS)
  }, [registry, inclusion])
  useBeforeSignOut(sendPending)
  return { sendPending }
}
