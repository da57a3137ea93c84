import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { artifactViewVersion } from "./entry-artifact.ts"
import { useLibraryAgenda } from "./use-library-agenda.ts"
import { useLibraryEntry } from "./use-library-entry.ts"
import { useArtifactViewRecorder } from "./use-view-recording.ts"

/** Reads an entry with its body or agenda, and records it as viewed while it can be shown. */
export const useOpenedEntry = (ref: EntryRef | null) => {
  const read = useLibraryEntry(ref)
  const agenda = useLibraryAgenda(ref)
  const notFound = read.notFound || agenda.notFound
  const entry = notFound ? null : read.entry
  useArtifactViewRecorder(entry && ref, artifactViewVersion(agenda.read, read.body))
  return { ...read, entry, agenda, notFound }
}
