/*
 * Chooses what stands below an entry's name: a document viewer, a live agenda or a plain agenda
 * view. Until there is something to show, it is a spinner, or an error with a retry once loading
 * has failed. The reads are made elsewhere and handed in as props.
 */
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import type { MeetingAgenda } from "#web/api/agendas/meeting-agenda.ts"
import type { EntryBody } from "#web/api/library/library-entry.ts"
import { normalizeSourceType } from "#web/base/source-types.ts"
import { AgendaView } from "../agenda/agenda-view.tsx"
import { LiveAgenda } from "../agenda/live-agenda.tsx"
import { type LibraryAgendaState, useLibraryAgendaCoverage } from "../entries/use-library-agenda.ts"
import { ArtifactContent } from "../viewers/artifact-content.tsx"
import { ArtifactLoadError } from "./entry-states.tsx"

interface EntryBodyProps {
  /** The entry's name, which stands above its body. */
  readonly name: string
  readonly body: EntryBody
}

export const EntryBodyViewer = ({ name, body: { kind, mimeType, sourceType, text } }: EntryBodyProps) => (
  <ArtifactContent
    text={text}
    kind={kind}
    mimeType={mimeType}
    sourceRef={{ type: normalizeSourceType(sourceType), ref: "", label: name }}
    headerShowsTitle
  />
)

interface DocumentBodyProps extends Pick<EntryBodyProps, "name"> {
  /**
   * Null while the body loads and also after a failure, so `failed` has to tell the two apart.
   */
  readonly body: EntryBody | null
  readonly failed: boolean
  readonly onRetry: () => void
}

export const LibraryDocumentBody = ({ name, body, failed, onRetry }: DocumentBodyProps) => {
  // Checked before `failed`, so that a body at hand is shown even if both are given.
  if (body) return <EntryBodyViewer name={name} body={body} />
  return failed ? <ArtifactLoadError onRetry={onRetry} /> : <CenteredSpinner />
}

interface OwnerAgendaProps extends Pick<LibraryAgendaState, "refresh" | "stale"> {
  readonly agenda: MeetingAgenda
}

/**
 * A component of its own because it calls a hook, which `LibraryAgendaBody` couldn't do after its
 * early returns.
 */
export const OwnerLibraryAgenda = ({ agenda, stale, refresh }: OwnerAgendaProps) => (
  <LiveAgenda state={useLibraryAgendaCoverage(agenda, stale, refresh)} mode="owner" />
)

interface AgendaBodyProps {
  readonly agenda: LibraryAgendaState
  /** The owner can't mark topics as covered here either. */
  readonly readOnly?: boolean | undefined
}

export const LibraryAgendaBody = ({ agenda: { failed, read, refresh, stale }, readOnly = false }: AgendaBodyProps) => {
  if (!read) return failed ? <ArtifactLoadError onRetry={refresh} /> : <CenteredSpinner />
  // Past this line `read` is narrowed to the form that has the `agenda` needed for marking topics.
  if (read.form === "shared" || readOnly) return <AgendaView view={read} />
  return <OwnerLibraryAgenda agenda={read.agenda} stale={stale} refresh={refresh} />
}
