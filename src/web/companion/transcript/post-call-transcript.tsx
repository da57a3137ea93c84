import { useEffect, useEffectEvent, useMemo } from "react"
import { Spinner } from "#design-system/status/spinner.tsx"
import { SESSION_REPLAY_BLOCK_CLASS } from "#design-system/styles/shared-classes.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import type { TranscriptSegmentWire } from "#web/api/calls/call-transcript.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { useArtifact } from "#web/library/artifacts/use-artifact.ts"
import { useThreadArtifacts } from "#web/library/lists/use-artifact-lists.ts"
import { parseTranscriptLines } from "#web/library/transcripts/transcript-lines.ts"
import type { TranscriptSegment } from "#web/library/transcripts/transcript-segment.ts"
import { TranscriptSegmentsView } from "#web/library/transcripts/transcript-segments-view.tsx"
import { TabNotice } from "../tab-notice.tsx"

export const PROCESSING_POLL_MS = 5000

const isProcessing = (error: unknown): boolean => errorTagOf(error) === "TranscriptNotReady"

const failureText = (error: unknown): string => {
  if (isProcessing(error)) return "Transcript is still processing. Check back shortly."
  return errorTagOf(error) === "SessionNotFound" ? "Session not found." : "Failed to load transcript."
}

interface StoredTranscriptProps {
  readonly segments: ReadonlyArray<TranscriptSegment>
  /** Shown as it is when there are no segments. */
  readonly text?: string
  readonly isLoading: boolean
  readonly error: unknown
  readonly sessionStartedAt: string | null
}

const StoredTranscript = ({ error, isLoading, segments, sessionStartedAt, text = "" }: StoredTranscriptProps) => {
  if (segments.length > 0 || text !== "") {
    return (
      <div className={`${SESSION_REPLAY_BLOCK_CLASS} px-3 py-4`}>
        {segments.length > 0 ? (
          <TranscriptSegmentsView segments={segments} sessionStartedAt={sessionStartedAt} />
        ) : (
          <p className="type-helper wrap-break-word whitespace-pre-wrap">{text}</p>
        )}
      </div>
    )
  }
  if (isLoading) {
    return (
      <TabNotice>
        <Spinner />
        Loading transcript...
      </TabNotice>
    )
  }
  if (error !== null) return <TabNotice className="text-destructive">{failureText(error)}</TabNotice>
  return <TabNotice>No transcript available for this call.</TabNotice>
}

interface ViewProps {
  readonly sessionId: string
  readonly sessionStartedAt?: string | null | undefined
}

interface SessionViewProps extends ViewProps {
  readonly onSegmentsLoaded?: ((segments: ReadonlyArray<TranscriptSegmentWire>) => void) | undefined
}

/** The transcript of a call that a bot recorded. */
export const SessionTranscriptView = ({ sessionId, onSegmentsLoaded, sessionStartedAt = null }: SessionViewProps) => {
  // A panel keeps this view mounted from the end of the call on, so checking back would never read it again.
  const query = ApiClient.query(CallBotsGroup, "getTranscript", { path: { sessionId } })
  const { data, error, isLoading } = useQuery(query, {
    pollMs: (_, failure) => (isProcessing(failure) ? PROCESSING_POLL_MS : null),
  })
  const report = useEffectEvent((segments: ReadonlyArray<TranscriptSegmentWire>) => onSegmentsLoaded?.(segments))
  useEffect(() => {
    if (data) report(data.segments)
  }, [data])
  return (
    <StoredTranscript
      segments={data?.segments ?? []}
      isLoading={isLoading}
      error={error}
      sessionStartedAt={sessionStartedAt}
    />
  )
}

const artifactTranscriptSegments = (text: string): ReadonlyArray<TranscriptSegment> =>
  parseTranscriptLines(text).map(({ speaker, startTimeMs, text }) => ({ speaker, startTime: startTimeMs / 1000, text }))

interface ArtifactViewProps extends ViewProps {
  readonly threadId: string
  readonly onTextLoaded?: ((text: string) => void) | undefined
}

/** The transcript of a desktop recording, which is stored as an artifact of its thread. */
export const ArtifactTranscriptView = ({
  threadId,
  sessionId,
  onTextLoaded,
  sessionStartedAt = null,
}: ArtifactViewProps) => {
  // The list that follows changes: this view opens as the call ends, which may be before the artifact is stored.
  const list = useThreadArtifacts(threadId, "transcript", true)
  const newest = list.data?.items
    .filter(({ sourceId }) => sourceId === sessionId)
    .toSorted((one, other) => Date.parse(one.createdAt) - Date.parse(other.createdAt))
    .at(-1)
  const artifact = useArtifact(newest?.id ?? null)
  const text = artifact.data?.text ?? ""

  const report = useEffectEvent((loaded: string) => onTextLoaded?.(loaded))
  useEffect(() => {
    if (text !== "") report(text)
  }, [text])

  return (
    <StoredTranscript
      segments={useMemo(() => artifactTranscriptSegments(text), [text])}
      text={text}
      isLoading={list.loading || artifact.loading}
      error={list.error ?? artifact.error}
      sessionStartedAt={sessionStartedAt}
    />
  )
}
