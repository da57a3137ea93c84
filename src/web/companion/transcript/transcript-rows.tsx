import { Array as Arrays } from "effect"
import { memo, useLayoutEffect, useMemo, useRef, useState } from "react"
import { SESSION_REPLAY_BLOCK_CLASS } from "#design-system/styles/shared-classes.ts"
import { type AskContext, askStateOf, flagOf, haveSameMarks, type LineMarks } from "./ask-context.ts"
import { transcriptLineKey } from "./transcript-line.ts"
import { isSameSpeakerAsPrevious, type Utterance } from "./transcript-model.ts"
import { type RowSettings, TranscriptRow } from "./transcript-row.tsx"

const ROWS_PER_CHUNK = 50
/** The browser always lays these out, so the end of the list is where it seems to be. */
const LIVE_CHUNKS = 2

/** Until a chunk has been laid out once, its 50 rows count as 64 px each. */
const CHUNK = "flow-root [contain-intrinsic-size:auto_3200px]"
const LIVE_CHUNK = `${CHUNK} *:animate-fade-rise`
/** The clip margin is for the first row's ask button, which reaches out of the chunk. */
const SETTLED_CHUNK = `${CHUNK} [content-visibility:auto] [overflow-clip-margin:16px]`

interface ChunkProps {
  readonly rows: ReadonlyArray<Utterance>
  readonly marks: LineMarks | undefined
  readonly rowBefore: Utterance | undefined
  readonly firstIndex: number
  readonly isLive: boolean
  readonly settings: RowSettings
}

const hasSameRows = (before: ChunkProps, after: ChunkProps): boolean =>
  before.settings === after.settings &&
  before.isLive === after.isLive &&
  before.rowBefore === after.rowBefore &&
  before.rows.length === after.rows.length &&
  before.rows.every((row, index) => row === after.rows[index])

const drawsTheSame = (before: ChunkProps, after: ChunkProps): boolean =>
  hasSameRows(before, after) &&
  after.rows.every(
    (row) =>
      askStateOf(row, before.marks) === askStateOf(row, after.marks) &&
      flagOf(row, before.marks) === flagOf(row, after.marks),
  )

const ChunkRows = memo(function ChunkRows({ firstIndex, isLive, marks, rowBefore, rows, settings }: ChunkProps) {
  return (
    <div className={isLive ? LIVE_CHUNK : SETTLED_CHUNK}>
      {rows.map((row, index) => (
        <TranscriptRow
          key={row.clientKey}
          row={row}
          index={firstIndex + index}
          continuesSpeaker={isSameSpeakerAsPrevious(rows[index - 1] ?? rowBefore, row)}
          askState={askStateOf(row, marks)}
          flag={flagOf(row, marks)}
          settings={settings}
        />
      ))}
    </div>
  )
}, drawsTheSame)

/**
 * `memo` compares with the props of the last render that it let through. Without this layer, which lets new marks
 * through, one new mark would have every row's marks compared at each later update.
 */
const Chunk = memo(
  function Chunk(props: ChunkProps) {
    return <ChunkRows {...props} />
  },
  (before, after) => before.marks === after.marks && hasSameRows(before, after),
)

interface Props extends Pick<RowSettings, "isCompanion" | "selfSpeakerName" | "sessionStartedAt"> {
  readonly rows: ReadonlyArray<Utterance>
  readonly ask: AskContext | undefined
}

/**
 * Every row stays in the page, so that find-in-page and selection reach it. Chunks keep that cheap: React skips those
 * that haven't changed, and the browser those that are out of sight.
 */
export const TranscriptRows = ({ ask, isCompanion, rows, selfSpeakerName, sessionStartedAt }: Props) => {
  // Rows get only what concerns them of the ask context, which changes with every finished line.
  const [marks, setMarks] = useState<LineMarks | undefined>(ask)
  if (!haveSameMarks(marks, ask)) setMarks(ask)
  const latestAsk = useRef(ask)
  useLayoutEffect(() => {
    latestAsk.current = ask
  })
  const { askLabel, askedLabel } = ask?.presentation ?? {}
  const settings = useMemo(
    (): RowSettings => ({
      isCompanion,
      selfSpeakerName,
      sessionStartedAt,
      presentation: askLabel === undefined || askedLabel === undefined ? undefined : { askLabel, askedLabel },
      onAskClick: (line) => {
        const ask = latestAsk.current
        if (ask?.messagedLineKeys.has(transcriptLineKey(line))) ask.onScrollToMessaged(line)
        else if (!ask?.isAsking) ask?.onMessageOrvo(line)
      },
    }),
    [askLabel, askedLabel, isCompanion, selfSpeakerName, sessionStartedAt],
  )

  const chunks = Arrays.chunksOf(rows, ROWS_PER_CHUNK)
  return (
    <div className={`${SESSION_REPLAY_BLOCK_CLASS} py-3`}>
      {chunks.map((chunk, place) => (
        <Chunk
          key={chunk[0].clientKey}
          rows={chunk}
          marks={marks}
          rowBefore={chunks[place - 1]?.at(-1)}
          firstIndex={place * ROWS_PER_CHUNK}
          isLive={place >= chunks.length - LIVE_CHUNKS}
          settings={settings}
        />
      ))}
    </div>
  )
}
