import { RegistryContext } from "@effect/atom-react"
import type { AtomRegistry } from "effect/reactivity"
import { use, useCallback, useEffect, useEffectEvent } from "react"
import { UndoAction } from "#design-system/toasts/undo-action.tsx"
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

/** Gives each waiting deletion its toast and its timer. Returns the function that stops this. */
const watchRemovals = (registry: Registry, showToast: GlobalToast["showToast"]) => {
  const session = currentUserSession()
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  let isWatching = true
  /** Fetched in advance, because a closing page can't wait for a token. Held only while a deletion needs it. */
  let slot: { token?: string } | null = null

  const undo = async ({ id, name, wasEnabled }: AutomationRemoval) => {
    if (!timers.has(id)) return
    registry.update(automationRemovalsAtom, (removals) => dropAutomationRemoval(removals, id))
    if (!wasEnabled || (await makeAutomationMutations(registry).enable(id)).ok) return
    showToast({ variant: "error", title: `Couldn't turn on ${name}` })
  }

  const send = async ({ id, name }: AutomationRemoval) => {
    const hasFailed = await flushAutomationRemoval(registry, id)
    if (hasFailed && isWatching) showToast({ variant: "error", title: `Couldn't delete ${name}` })
  }

  const offerUndo = (removal: AutomationRemoval) => {
    timers.set(
      removal.id,
      setTimeout(() => void send(removal), AUTOMATION_UNDO_MS),
    )
    const altText = `Undo deleting ${removal.name}`
    showToast({
      title: `Deleted ${removal.name}`,
      duration: AUTOMATION_UNDO_MS,
      isKept: true,
      action: <UndoAction altText={altText} durationMs={AUTOMATION_UNDO_MS} onUndo={() => void undo(removal)} />,
    })
  }

  const readToken = async () => {
    const filling: NonNullable<typeof slot> = (slot = {})
    // Without a token the deletion leaves through the ordinary client.
    await runInSession(sessionAccessToken).then(
      (token) => (filling.token = token),
      () => {},
    )
  }

  const follow = (removals: AutomationRemovals) => {
    for (const [id, timer] of timers) {
      if (removals.get(id)?.phase === "waiting") continue
      clearTimeout(timer)
      timers.delete(id)
    }
    const undoable = [...removals.values()].filter(isRemovalUndoable)
    if (undoable.length === 0) slot = null
    else if (!slot) void readToken()
    undoable.filter(({ id, phase }) => phase === "waiting" && !timers.has(id)).forEach(offerUndo)
  }

  const flushLeaving = () => void (session.hasEnded() || flushAll(registry, slot?.token))

  void flushAll(registry)
  const unsubscribe = registry.subscribe(automationRemovalsAtom, follow)
  window.addEventListener("pagehide", flushLeaving)
  return ({ flush }: { readonly flush: boolean }) => {
    if (flush) flushLeaving()
    isWatching = false
    unsubscribe()
    window.removeEventListener("pagehide", flushLeaving)
    timers.forEach((timer) => clearTimeout(timer))
    timers.clear()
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
  const isStillIncluded = useEffectEvent(() => inclusion === "included")

  useEffect(() => {
    if (inclusion === "excluded") return keepEmpty(registry)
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
