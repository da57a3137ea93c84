import type { ReactNode } from "react"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import { encodeLibraryEntryRef } from "#web/api/library/entry-ref-key.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { useIsMounted } from "#web/base/use-is-mounted.ts"
import { type ArtifactExportProps, ArtifactPanel } from "../artifacts/artifact-panel.tsx"
import { ToolbarButton } from "../artifacts/toolbar-button.tsx"
import { RemovedArtifactNotice } from "../cards/removed-artifact-notice.tsx"
import { libraryEntryToArtifact } from "../entries/entry-artifact.ts"
import { useOpenedEntry } from "../entries/use-opened-entry.ts"
import { LibraryAgendaBody } from "./entry-bodies.tsx"
import { ArtifactLoadError } from "./entry-states.tsx"
import { LibraryEntryFrame } from "./library-entry-frame.tsx"
import { LibraryEntryMenu } from "./library-entry-menu.tsx"

interface CloseFrameProps {
  readonly onClose: () => void
  readonly children: ReactNode
}

/** A panel without its entry can still be closed. */
export const EntryPanelCloseFrame = ({ onClose, children }: CloseFrameProps) => (
  <div className="flex h-full flex-col">
    <div className="flex h-14 shrink-0 items-center justify-end pr-3">
      <ToolbarButton icon="ph:x" label="Close" onClick={() => onClose()} />
    </div>
    <div className="flex flex-1 items-center justify-center px-6 pb-14">{children}</div>
  </div>
)

export interface LibraryEntryPanelProps extends ArtifactExportProps {
  readonly entryRef: EntryRef
  /** The id of the artifact behind the entry, which an export needs. */
  readonly recordId: string | null
  readonly onClose: () => void
}

const PanelOfOneEntry = ({ entryRef, recordId, onClose, onExport, isExporting }: LibraryEntryPanelProps) => {
  const { agenda, body, bodyFailed, entry, entryFailed, notFound, retry } = useOpenedEntry(entryRef)
  const isMounted = useIsMounted()
  if (notFound || entryFailed || (entry && bodyFailed)) {
    return (
      <EntryPanelCloseFrame onClose={onClose}>
        {notFound ? <RemovedArtifactNotice reason="removed" /> : <ArtifactLoadError onRetry={retry} />}
      </EntryPanelCloseFrame>
    )
  }
  if (!entry) return <CenteredSpinner />

  const menu = <LibraryEntryMenu entry={entry} surface="panel" onDeleted={() => isMounted() && onClose()} />
  if (entryRef.type === "agenda") {
    return (
      <LibraryEntryFrame entry={entry} onClose={onClose} menu={menu}>
        <LibraryAgendaBody agenda={agenda} readOnly />
      </LibraryEntryFrame>
    )
  }
  if (!body) return <CenteredSpinner />
  return (
    <ArtifactPanel
      artifact={libraryEntryToArtifact(entry, body, recordId)}
      onClose={onClose}
      fileActions={entry.ownedByViewer}
      onExport={entry.ownedByViewer && recordId !== null ? onExport : undefined}
      isExporting={isExporting}
      menu={menu}
    />
  )
}

/** A library entry in a thread's side panel. Keyed, so that a slow deletion doesn't close the entry shown after it. */
export const LibraryEntryPanel = (props: LibraryEntryPanelProps) => (
  <PanelOfOneEntry key={encodeLibraryEntryRef(props.entryRef)} {...props} />
)
