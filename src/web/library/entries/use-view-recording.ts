/*
 * Connects the view recorders to React and to the API: effects tell a recorder what is on display,
 * and it calls back with the records to send. Recorders are memoized by registry, so their timers
 * and their memory of what was recorded outlast re-renders. The last hook tracks openings in
 * analytics, apart from those records.
 */
import { RegistryContext } from "@effect/atom-react"
import type { AtomRegistry } from "effect/reactivity"
import { use, useEffect, useMemo, useRef } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { runWrite } from "#web/api/hooks/write.ts"
import { ArtifactLibraryGroup } from "#web/api/library/artifact-library-group.ts"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { EntryOpenSurface, LibraryEntry } from "#web/api/library/library-entry.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { makeAgendaViewReporter, makeViewRecorder, type SendView } from "./view-recorder.ts"

const recordView = ApiClient.mutation(ArtifactLibraryGroup, "recordView")

/** Recorded views only affect the library's order, so failures are ignored. */
const sendingIn =
  (registry: AtomRegistry.AtomRegistry): SendView =>
  (ref, close) =>
    void runWrite(registry, () => recordView({ path: { ref }, payload: { close } }), {
      key: `view:${encodeLibraryEntryRef(ref)}`,
    })

/** Records the entry as viewed once a version of it is shown, and again when that changes. */
export const useArtifactViewRecorder = (ref: EntryRef | null, version: string | null): void => {
  const registry = use(RegistryContext)
  const recorder = useMemo(() => makeViewRecorder(sendingIn(registry)), [registry])
  // A string is compared by value, so a new but equal `ref` object doesn't re-run the effects
  // below.
  const key = ref && encodeLibraryEntryRef(ref)
  // Declared before the effect that shows a version, because effects run in order and `show` does
  // nothing until an entry has been entered.
  useEffect(() => {
    recorder.enter(key)
    return recorder.leave
  }, [recorder, key])
  useEffect(() => {
    if (key !== null && version !== null) recorder.show(version)
  }, [recorder, key, version])
}

/** For the signed-in shell's `AgendaLifecycleProvider`. */
export const useAgendaViewReporter = () => {
  const registry = use(RegistryContext)
  const { report, stop } = useMemo(() => makeAgendaViewReporter(sendingIn(registry)), [registry])
  // Unmounting drops the waiting records and sends no closes.
  useEffect(() => stop, [stop])
  return report
}

export const useLibraryOpenedTelemetry = (entry: LibraryEntry | null, entryPoint?: EntryOpenSurface): void => {
  const reportedKey = useRef<string>(null)
  useEffect(() => {
    // Only the last key is kept: a new object for the same entry isn't tracked again, nor is A,
    // null, A, but A, B, A gives three events.
    if (!entry || encodeLibraryEntryRef(entry.ref) === reportedKey.current) return
    reportedKey.current = encodeLibraryEntryRef(entry.ref)
    getAnalytics().trackEvent("artifact_library.opened", {
      displayType: entry.displayType,
      ownership: entry.ownedByViewer ? "owned" : "shared",
      ...(entryPoint && { entryPoint }),
    })
  }, [entry, entryPoint])
}
