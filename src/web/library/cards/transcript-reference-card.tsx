import { useMemo } from "react"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { stripContentHashSuffix } from "#web/base/source-labels.ts"
import { formatArtifactDate } from "../artifacts/artifact-labels.ts"
import { useArtifact } from "../artifacts/use-artifact.ts"
import { formatClockTime } from "../transcripts/clock-time.ts"
import { SpeakerLine } from "../transcripts/speaker-line.tsx"
import { type TranscriptCardEntry, transcriptCardEntries } from "../transcripts/transcript-lines.ts"
import { CARD_HEADER, CARD_SURFACE } from "./card-classes.ts"
import { ReferenceCard } from "./reference-card.tsx"

export const TRANSCRIPT_CARD_LINES = 5

/** As high as the card of a transcript that has more lines than the card shows. */
export const TranscriptCardSkeleton = () => (
  <div data-testid="transcript-card-skeleton" className={CARD_SURFACE}>
    <div className={cn(CARD_HEADER, "border-b border-border-subtle")}>
      <Skeleton className="my-1 size-8" />
      <Skeleton className="h-4 w-40" />
    </div>
    <div className="flex h-50 flex-col gap-3 p-4">
      <Skeleton className="h-3 w-full" />
      <Skeleton className="h-3 w-5/6" />
      <Skeleton className="h-3 w-2/3" />
    </div>
  </div>
)

export const TranscriptCardLines = ({ entries }: { readonly entries: ReadonlyArray<TranscriptCardEntry> }) => (
  <div className="*:first:pt-0">
    {entries.map(({ id, speaker, startTimeMs, text }, index) => (
      <SpeakerLine
        key={id}
        speaker={speaker}
        continues={speaker === entries[index - 1]?.speaker}
        time={{ primary: formatClockTime(startTimeMs / 1000) }}
        text={text}
      />
    ))}
  </div>
)

interface TranscriptReferenceCardProps {
  readonly artifactId: string
  readonly onClick: (id: string) => void
}

export const TranscriptReferenceCard = ({ artifactId, onClick }: TranscriptReferenceCardProps) => {
  const { data, loading } = useArtifact(artifactId)
  const text = data?.text ?? ""
  const entries = useMemo(() => transcriptCardEntries(text), [text])
  if (loading) return <TranscriptCardSkeleton />
  if (!data) return null

  const title = stripContentHashSuffix(data.sourceRef.label ?? "") || "Transcript"
  return (
    <ReferenceCard
      icon="ph:subtitles"
      title={title}
      titleAs="h3"
      subtitle={formatArtifactDate(data.createdAt)}
      aria-label={`Open Transcript: ${title}`}
      opens={artifactId}
      onClick={() => onClick(artifactId)}
    >
      {entries.length > 0 && (
        <div className="relative max-h-50 overflow-hidden p-4">
          <TranscriptCardLines entries={entries.slice(0, TRANSCRIPT_CARD_LINES)} />
          {entries.length > TRANSCRIPT_CARD_LINES && (
            <div
              data-testid="transcript-card-fade"
              className="absolute inset-x-0 bottom-0 h-14 bg-linear-to-t from-card"
            />
          )}
        </div>
      )}
    </ReferenceCard>
  )
}
