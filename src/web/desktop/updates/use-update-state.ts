/*
 * Gives components one shared snapshot of the update state together with the actions that change
 * it. The store combines makeUpdateState with an updater connection that lasts as long as some
 * component holds it. A state change rebuilds the snapshot, and useSyncExternalStore renders the
 * components again. The raw phase stays inside; readers get the view made from it.
 */
import { useAtomValue } from "@effect/atom-react"
import { useEffect, useSyncExternalStore } from "react"
import type { DesktopBridgeClient } from "#web/base/desktop-bridge-client.ts"
import { pageAtom } from "#web/base/page-atom.ts"
import { useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { toUpdateView } from "./update-phase.ts"
import { makeUpdateState } from "./update-state.ts"
import { connectToUpdater, type ManagedInstallSource } from "./updater-connection.ts"

const makeUpdateStore = () => {
  const state = makeUpdateState()
  let updater: ReturnType<typeof connectToUpdater> | null = null
  let holders = 0

  const actions = {
    // Clears the refusal together with the phase, so the next ready notice doesn't open with the
    // old recording text.
    dismiss: () => state.dispatch({ _tag: "dismissReady" }, { installBlocked: false }),
    dismissAvailable: () => state.dispatch({ _tag: "dismissAvailable" }, { managedInstallBlocked: false }),
    dismissProgress: () => state.dispatch({ _tag: "dismissProgress" }),
    dismissFailed: () => state.dispatch({ _tag: "dismissFailed" }),
    dismissPermissionBlocked: () => state.dispatch({ _tag: "dismissPermissionBlocked" }),
    // Does nothing while no component holds a connection.
    install: () => void updater?.install(),
    retry: () => void updater?.retry(),
    managedInstall: (source: ManagedInstallSource) => void updater?.managedInstall(source),
  }

  const takeSnapshot = () => {
    const { phase, ...fields } = state.current()
    return { view: toUpdateView(phase), readyVersion: state.readyVersion(), ...fields, ...actions }
  }
  // Cached because useSyncExternalStore compares snapshots by identity: a new object per
  // getSnapshot call would look like a change on each read.
  let snapshot = takeSnapshot()
  state.subscribe(() => (snapshot = takeSnapshot()))

  return {
    getSnapshot: () => snapshot,
    subscribe: state.subscribe,
    /** The first holder connects and the last one to leave disconnects. The state stays. */
    hold: (bridge: DesktopBridgeClient): (() => void) => {
      // The first holder's bridge serves them all; one passed by a later holder is not used while
      // the connection lasts.
      if (holders++ === 0) updater = connectToUpdater(bridge, state)
      return () => {
        if (--holders > 0) return
        updater?.close()
        updater = null
      }
    },
  }
}

const updateStoreAtom = pageAtom(makeUpdateStore)

/** The state of the app's self-update, one store for the whole page. In a browser it stays idle. */
export const useUpdateState = (override?: DesktopBridgeClient) => {
  const bridge = useDesktopBridge(override)
  const store = useAtomValue(updateStoreAtom)
  // The function that hold returns is the effect's cleanup, so unmounting or a changed bridge
  // gives up the hold.
  useEffect(() => (bridge.isAvailable ? store.hold(bridge) : undefined), [store, bridge])
  return useSyncExternalStore(store.subscribe, store.getSnapshot)
}
