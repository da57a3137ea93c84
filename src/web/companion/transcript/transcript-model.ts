import type { TranscriptStreamEntry } from "#web/api/calls/call-streams.ts"

type Entry = TranscriptStreamEntry

/** One row of the live transcript. */
export interface Utterance extends Omit<Entry, "spokenStartRelative" | "utteranceId"> {
  /** Fixed when the row is created: its identity in the list. */
  readonly clientKey: string
  readonly utteranceId: NonNullable<Entry["utteranceId"]> | null
  /** The earliest that was reported, in seconds since the session started. */
  readonly spokenStartRelative: number | null
}

/** The index of the row that each alias names. Undefined for one that was removed. */
type Aliases = ReadonlyMap<string, number | undefined>

export type Utterances = ReadonlyArray<Utterance>

export interface UtteranceModel {
  /**
   * The rows in the order of their first entries: an update never moves one. They are in sections, all full but the
   * last. Unchanged rows and sections keep their identity, so that an update's cost doesn't grow with the call.
   */
  readonly sections: ReadonlyArray<Utterances>
  /** Counted as the rows change: reading thousands of them for each update would take longer than the update. */
  readonly completeUtteranceCount: number
  /** In two layers, so that an update copies only the recent ones and not two for each row of a long call. */
  readonly recentAliases: Aliases
  readonly olderAliases: Aliases
}

export const ROWS_PER_SECTION = 250
const MAX_RECENT_ALIASES = 200
const NO_ALIASES: Aliases = new Map()

export const EMPTY_TRANSCRIPT_MODEL: UtteranceModel = {
  sections: [],
  completeUtteranceCount: 0,
  recentAliases: NO_ALIASES,
  olderAliases: NO_ALIASES,
}

/** A model while a batch of entries is applied to it. */
interface Draft extends UtteranceModel {
  readonly sections: Array<Utterances>
  completeUtteranceCount: number
  readonly recentAliases: Map<string, number | undefined>
}

const draftOf = (model: UtteranceModel): Draft => ({
  ...model,
  sections: [...model.sections],
  recentAliases: new Map(model.recentAliases),
})

const finishDraft = (draft: Draft): UtteranceModel =>
  draft.recentAliases.size <= MAX_RECENT_ALIASES
    ? draft
    : { ...draft, olderAliases: new Map([...draft.olderAliases, ...draft.recentAliases]), recentAliases: NO_ALIASES }

const indexOfAlias = ({ olderAliases, recentAliases }: UtteranceModel, alias: string): number | undefined =>
  (recentAliases.has(alias) ? recentAliases : olderAliases).get(alias)

const placeOf = (index: number) => [Math.floor(index / ROWS_PER_SECTION), index % ROWS_PER_SECTION] as const

const rowAt = ({ sections }: UtteranceModel, index: number): Utterance | undefined => {
  const [section, place] = placeOf(index)
  return sections[section]?.[place]
}

const setRow = ({ sections }: Draft, index: number, row: Utterance): void => {
  const [section, place] = placeOf(index)
  const rows = [...(sections[section] ?? [])]
  rows[place] = row
  sections[section] = rows
}

const rowCountOf = ({ sections }: UtteranceModel): number =>
  sections.length === 0 ? 0 : (sections.length - 1) * ROWS_PER_SECTION + sections.at(-1)!.length

interface Match {
  readonly index: number
  readonly row: Utterance
}

export const transcriptClientKey = ({ participantId, timestamp, utteranceId }: Entry): string =>
  utteranceId ?? `${participantId}:${timestamp}`

const openAlias = ({ participantId }: Entry | Utterance) => `open:${participantId}`

const utteranceAliases = (row: Utterance): ReadonlyArray<string> => [
  `key:${row.clientKey}`,
  ...(row.utteranceId === null ? [] : [`id:${row.utteranceId}`]),
  ...(row.type === "partial" ? [openAlias(row)] : []),
]

const minSpokenStart = (held: number | null, reported: number | undefined): number | null =>
  reported === undefined ? held : Math.min(held ?? reported, reported)

const lookUp = (model: UtteranceModel, alias: string): Match | undefined => {
  const index = indexOfAlias(model, alias)
  const row = index === undefined ? undefined : rowAt(model, index)
  return row && { index: index!, row }
}

const findUtteranceMatch = (model: UtteranceModel, entry: Entry): Match | undefined => {
  const known =
    (entry.utteranceId === undefined ? undefined : lookUp(model, `id:${entry.utteranceId}`)) ??
    lookUp(model, `key:${transcriptClientKey(entry)}`)
  if (known) return known
  // An open row that has an id is another utterance, or the id would have found it.
  const open = lookUp(model, openAlias(entry))
  return open?.row.utteranceId === null ? open : undefined
}

/** Puts the row at the index. An alias of the old row that has moved on to another row is left alone. */
const reindexUtterance = (draft: Draft, index: number, row: Utterance): void => {
  const [old, aliases] = [rowAt(draft, index), utteranceAliases(row)]
  for (const alias of old ? utteranceAliases(old) : []) {
    if (!aliases.includes(alias) && indexOfAlias(draft, alias) === index) draft.recentAliases.set(alias, undefined)
  }
  for (const alias of aliases) draft.recentAliases.set(alias, index)
  draft.completeUtteranceCount += Number(row.type === "complete") - Number(old?.type === "complete")
  setRow(draft, index, row)
}

const mergeIntoUtterance = (draft: Draft, { index, row }: Match, entry: Entry): void => {
  const { participantId, participantName, text, timestamp, type } = entry
  reindexUtterance(draft, index, {
    ...row,
    participantId,
    participantName,
    text,
    timestamp,
    type,
    utteranceId: row.utteranceId ?? entry.utteranceId ?? null,
    spokenStartRelative: minSpokenStart(row.spokenStartRelative, entry.spokenStartRelative),
  })
  // The replay after a reconnect repeats this entry, which must find the same row.
  draft.recentAliases.set(`key:${transcriptClientKey(entry)}`, index)
}

const appendUtterance = (draft: Draft, entry: Entry): void => {
  const open = lookUp(draft, openAlias(entry))
  reindexUtterance(draft, rowCountOf(draft), {
    ...entry,
    clientKey: transcriptClientKey(entry),
    utteranceId: entry.utteranceId ?? null,
    spokenStartRelative: entry.spokenStartRelative ?? null,
  })
  if (open?.row.type === "partial") reindexUtterance(draft, open.index, { ...open.row, type: "complete" })
}

/** Copies the model once for the whole batch: a copy for each entry would make the replay of a long call quadratic. */
export const applyTranscriptEntries = (model: UtteranceModel, entries: ReadonlyArray<Entry>): UtteranceModel => {
  let draft: Draft | undefined
  for (const entry of entries) {
    const match = findUtteranceMatch(draft ?? model, entry)
    if (match?.row.type === "complete" && entry.type === "partial") continue
    draft ??= draftOf(model)
    if (match) mergeIntoUtterance(draft, match, entry)
    else appendUtterance(draft, entry)
  }
  return draft ? finishDraft(draft) : model
}

export const isSameSpeakerAsPrevious = (previous: Utterance | undefined, row: Utterance): boolean =>
  previous?.participantId === row.participantId

export const utteranceToEntry = (row: Utterance): Entry => {
  const { botSessionId, organizationId, participantId, participantName, text, timestamp, type } = row
  return {
    botSessionId,
    organizationId,
    participantId,
    participantName,
    text,
    timestamp,
    type,
    ...(row.utteranceId !== null && { utteranceId: row.utteranceId }),
    ...(row.spokenStartRelative !== null && { spokenStartRelative: row.spokenStartRelative }),
  }
}
