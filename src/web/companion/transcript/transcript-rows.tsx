import { memo, useLayoutEffect, useMemo, useRef, useState } from "react"
import { SESSION_REPLAY_BLOCK_CLASS } from "#design-system/styles/shared-classes.ts"
import { type AskContext, askStateOf, flagOf, haveSameMarks, type LineMarks } from "./ask-context.ts"
import { transcriptLineKey } from "./transcript-line.ts"
import { isSameSpeakerAsPrevious, type Utterance } from "./transcript-model.ts"
import { type RowSettings, TranscriptRow } from "./transcript-row.tsx"

/** Small, because the browser paints a chunk whole when any of it is in sight. */
const ROWS_PER_CHUNK = 25
/** Chunks are grouped again, so that React and the browser skip most of a long call in a few steps. */
const ROWS_PER_SECTION = 250
/** The browser always lays these out, so the end of the list is where it seems to be. */
const LIVE_ROWS = 20

/** Until it has been laid out once, a row counts as 64 px. */
const CHUNK = "flow-root [contain-intrinsic-size:auto_1600px]"
const SECTION = "flow-root [contain-intrinsic-size:auto_16000px]"
const LIVE = "*:animate-fade-rise"
/** The clip margin is for the first row's ask button, which reaches out of the chunk. */
const SETTLED = "[content-visibility:auto] [overflow-clip-margin:16px]"

interface ChunkProps {
  readonly rows: ReadonlyArray<Utterance>
  readonly marks: LineMarks | undefined
  readonly rowBefore: Utterance | undefined
  readonly firstIndex: number
  /** How many of its rows are among the last of the list. */
  readonly liveRows: number
  readonly settings: RowSettings
}

const hasSameRows = (before: ChunkProps, after: ChunkProps): boolean =>
  before.settings === after.settings &&
  before.liveRows === after.liveRows &&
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

const ChunkRows = memo(function ChunkRows({ firstIndex, liveRows, marks, rowBefore, rows, settings }: ChunkProps) {
  return (
    <div className={`${CHUNK} ${liveRows > 0 ? LIVE : SETTLED}`}>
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

const hasSameProps = (before: ChunkProps, after: ChunkProps): boolean =>
  before.marks === after.marks && hasSameRows(before, after)

/**
 * `memo` compares with the props of the last render that it let through. Without this layer, which lets new marks
 * through, one new mark would have every row's marks compared at each later update.
 */
const Chunk = memo(function Chunk(props: ChunkProps) {
  return <ChunkRows {...props} />
}, hasSameProps)

type RowRange = Omit<ChunkProps, "marks" | "settings">

const split = (whole: RowRange, size: number): ReadonlyArray<RowRange> => {
  const firstLive = whole.rows.length - whole.liveRows
  return Array.from({ length: Math.ceil(whole.rows.length / size) }, (_, place) => {
    const start = place * size
    const rows = whole.rows.slice(start, start + size)
    return {
      rows,
      rowBefore: whole.rows[start - 1] ?? whole.rowBefore,
      firstIndex: whole.firstIndex + start,
      liveRows: Math.max(0, Math.min(rows.length, start + rows.length - firstLive)),
    }
  })
}

const Section = memo(function Section(props: ChunkProps) {
  return (
    <div className={props.liveRows > 0 ? SECTION : `${SECTION} ${SETTLED}`}>
      {split(props, ROWS_PER_CHUNK).map((chunk) => (
        // Whether it has any is all that it draws, and their number changes with every new row.
        <Chunk key={chunk.firstIndex} {...props} {...chunk} liveRows={Math.min(1, chunk.liveRows)} />
      ))}
    </div>
  )
}, hasSameProps)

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

  const all = { rows, rowBefore: undefined, firstIndex: 0, liveRows: LIVE_ROWS }
  return (
    <div className={`${SESSION_REPLAY_BLOCK_CLASS} py-3`}>
      {split(all, ROWS_PER_SECTION).map((section) => (
        <Section key={section.firstIndex} {...section} marks={marks} settings={settings} />
      ))}
    </div>
  )
}
