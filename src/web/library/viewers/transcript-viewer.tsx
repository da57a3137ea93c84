/* oxlint-disable react/no-array-index-key -- a stored transcript has no ids, and its order never changes */
import { memo } from "react"
import { parseTimestampedTranscript, type TranscriptEntry } from "../transcripts/timestamped-transcript.ts"
import { toTranscriptSegments } from "../transcripts/transcript-segment.ts"
import { TranscriptSegmentsView } from "../transcripts/transcript-segments-view.tsx"
import { parseWebVtt } from "../transcripts/web-vtt.ts"
import type { ViewerProps } from "./viewer-props.ts"

const EntryList = ({ entries }: { readonly entries: ReadonlyArray<TranscriptEntry> }) => (
  <ol aria-label="Transcript entries" className="flex flex-col gap-3">
    {entries.map(({ speaker, text, timestamp }, index) => (
      <li key={index}>
        <div className="flex items-baseline gap-2">
          {speaker && <span className="type-button">{speaker}</span>}
          <time className="type-micro text-muted-foreground tabular-nums">{timestamp}</time>
        </div>
        <p className="mt-1 type-helper wrap-break-word whitespace-pre-wrap">{text}</p>
      </li>
    ))}
  </ol>
)

const Paragraphs = ({ text }: { readonly text: string }) => (
  <div className="flex flex-col gap-3 type-helper wrap-break-word whitespace-pre-wrap">
    {text.split(/\n{2,}/).map((piece, index) => piece.trim() && <p key={index}>{piece.trim()}</p>)}
  </div>
)

export const TranscriptViewer = memo(function TranscriptViewer({
  text,
  mimeType,
}: Pick<ViewerProps, "mimeType" | "text">) {
  const isWebVtt = mimeType === "text/vtt"
  const cues = isWebVtt ? parseWebVtt(text) : []
  const entries = cues.length > 0 ? cues : parseTimestampedTranscript(text)
  const segments = toTranscriptSegments(entries)
  if (segments) return <TranscriptSegmentsView segments={segments} />
  if (entries.length > 0) return <EntryList entries={entries} />
  if (isWebVtt) return <p className="type-helper text-muted-foreground">No transcript cues found.</p>
  return <Paragraphs text={text} />
})
