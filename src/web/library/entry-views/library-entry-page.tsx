import { useEffect, useEffectEvent, useMemo, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import { parseLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import type { EntryOpenSurface, EntryThreadTarget, OpenEntryThread } from "#web/api/library/library-entry.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { useEntryThreadResolution, useStartThreadFromEntry } from "../entries/use-entry-thread.ts"
import { useOpenedEntry } from "../entries/use-opened-entry.ts"
import { useLibraryOpenedTelemetry } from "../entries/use-view-recording.ts"
import { EntryShareButton } from "../sharing/entry-share-button.tsx"
import { LibraryAgendaBody, LibraryDocumentBody } from "./entry-bodies.tsx"
import { ArtifactLoadError, NoAccessNotice } from "./entry-states.tsx"
import { LibraryEntryFrame } from "./library-entry-frame.tsx"
import { LibraryEntryMenu } from "./library-entry-menu.tsx"

type OpenThread = (thread: OpenEntryThread) => void

interface ThreadActionButtonProps {
  readonly resolution: EntryThreadTarget
  readonly onOpen: OpenThread
  /** Undefined while a thread is being started. */
  readonly onStart?: (() => void) | undefined
}

export const EntryThreadActionButton = ({ resolution, onOpen, onStart }: ThreadActionButtonProps) => (
  <Button
    variant="secondary"
    className="px-3"
    disabled={resolution.kind === "start" && !onStart}
    onClick={() => (resolution.kind === "open" ? onOpen(resolution) : onStart?.())}
  >
    <Icon icon="ph:chat-circle" />
    <span className="@max-md:sr-only">{resolution.kind === "open" ? "Thread" : "Start thread"}</span>
  </Button>
)

const ThreadAction = ({ entryRef, onOpen }: { readonly entryRef: EntryRef; readonly onOpen: OpenThread }) => {
  const { refresh, resolution } = useEntryThreadResolution(entryRef)
  const { start, starting } = useStartThreadFromEntry()
  const onStart = () =>
    start(entryRef, (thread) => {
      refresh()
      onOpen(thread)
    })
  return (
    resolution && (
      <EntryThreadActionButton resolution={resolution} onOpen={onOpen} onStart={starting ? undefined : onStart} />
    )
  )
}

export interface LibraryEntryPageProps {
  /** The entry's reference as encoded in the URL. */
  readonly entryKey: string
  readonly entryPoint?: EntryOpenSurface | undefined
  readonly onClose: () => void
  readonly onOpenThread: OpenThread
}

/** It closes itself when the entry that it has shown is deleted, or no longer shared with the user. */
export const LibraryEntryPage = ({ entryKey, entryPoint, onClose, onOpenThread }: LibraryEntryPageProps) => {
  const ref = useMemo(() => parseLibraryEntryRef(entryKey), [entryKey])
  const { agenda, body, bodyFailed, entry, entryFailed, notFound, retry } = useOpenedEntry(ref)
  const isMounted = useIsMounted()
  const isAgenda = ref?.type === "agenda"
  const shownEntry = isAgenda && !agenda.read && !agenda.failed ? null : entry
  useLibraryOpenedTelemetry(shownEntry, entryPoint)

  const [wasShown, setShown] = useState(false)
  if (shownEntry && !wasShown) setShown(true)
  const isGone = wasShown && notFound
  const close = useEffectEvent(onClose)
  useEffect(() => {
    if (isGone) close()
  }, [isGone])

  if (isGone) return null
  if (!ref || notFound) return <NoAccessNotice />
  if (!entry && !entryFailed) return <CenteredSpinner />
  if (!entry) {
    return (
      <>
        <h1 className="sr-only">Artifact</h1>
        <ArtifactLoadError onRetry={retry} />
      </>
    )
  }
  return (
    <LibraryEntryFrame
      entry={entry}
      onClose={onClose}
      threadAction={<ThreadAction entryRef={ref} onOpen={onOpenThread} />}
      shareAction={<EntryShareButton entry={entry} />}
      menu={<LibraryEntryMenu entry={entry} surface="toolbar" onDeleted={() => isMounted() && onClose()} />}
    >
      {isAgenda ? (
        <LibraryAgendaBody agenda={agenda} />
      ) : (
        <LibraryDocumentBody name={entry.name} body={body} failed={bodyFailed} onRetry={retry} />
      )}
    </LibraryEntryFrame>
  )
}
