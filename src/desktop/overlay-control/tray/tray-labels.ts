/*
 * Turns meeting titles, times and states into the strings shown in the tray's menu, tooltip and
 * menu bar. Titles go through `displayTitle`, which cleans, cuts and isolates them, before the
 * composing functions add symbols, time ranges or a status. Times come in as ISO strings;
 * unreadable ones give null or "<1m" instead of throwing, so one bad entry can't stop the menu
 * from being built. The only state kept between calls is a segmenter and the time formatters, both
 * created on first use.
 */
import type { CallCardModel } from "#contract/overlay/call-card.ts"
import type { TrayInProgressFeedEntry, TrayState } from "#contract/overlay/tray.ts"

const MEETING_TITLE_FALLBACK = "Meeting"
const MENU_BAR_TITLE_BUDGET = 30
const IN_PROGRESS_TITLE_BUDGET = 40
const MINUTE_MS = 60_000

/** Removed from titles, which anyone who sends an invitation can write. Emoji need the zero-width joiner. */
const CONTROL_CHARACTERS = /[\p{Cc}\u2028\u2029\u00ad\u061c\u200b\u200c\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]/gu

const stripControlCharacters = (text: string): string => text.replace(CONTROL_CHARACTERS, "")

let segmenter: Intl.Segmenter | undefined

const truncateGraphemes = (text: string, budget: number): string => {
  // `length` counts UTF-16 units, of which a text has at least as many as graphemes, so a short
  // text needs no segmenting.
  if (text.length <= budget) return text
  let count = 0
  for (const { index } of (segmenter ??= new Intl.Segmenter()).segment(text)) {
    // With a budget of 4, this is reached at the fifth grapheme, whose index is where the cut
    // goes. The ellipsis comes on top of the budget.
    if (count++ === budget) return `${text.slice(0, index)}…`
  }
  // Reached when the text has more units than the budget but not more graphemes, as with a few
  // joined emoji.
  return text
}

/** A right-to-left title is isolated, because it would reorder the times beside it. */
export const displayTitle = (title: string | null, budget: number): string => {
  // Stripping comes before trimming and the fallback, so a title made up of invisible characters
  // also becomes "Meeting". `||` is needed because what is left is then an empty string, not null.
  const shown = truncateGraphemes(stripControlCharacters(title ?? "").trim() || MEETING_TITLE_FALLBACK, budget)
  // The isolates are added last: stripping would remove them, and a cut could lose the closing
  // one.
  return /[\p{Script=Hebrew}\p{Script=Arabic}]/u.test(shown) ? `\u2068${shown}\u2069` : shown
}

const menuTitle = (title: string | null): string => displayTitle(title, IN_PROGRESS_TITLE_BUDGET)

/**
 * Keyed by locale, with "" for the runtime's default.
 */
const timeFormatters = new Map<string, Intl.DateTimeFormat>()

/** Formats local times as if they were UTC, because a cached formatter would keep an old time zone. */
const formatShortTime = (iso: string, locale?: string): string | null => {
  const date = new Date(iso)
  // `format` throws a RangeError for an invalid date.
  if (Number.isNaN(date.getTime())) return null
  const formatter =
    timeFormatters.get(locale ?? "") ??
    new Intl.DateTimeFormat(locale, { hour: "numeric", minute: "2-digit", timeZone: "UTC" })
  timeFormatters.set(locale ?? "", formatter)
  // The date is arbitrary, as just the hour and minute are printed. In Kathmandu, 23:30Z has the
  // local hours 5 and 45 minutes past 23:30, so 5:15 is written as 5:15 UTC and printed unchanged.
  return formatter.format(Date.UTC(2000, 0, 1, date.getHours(), date.getMinutes()))
}

export const formatTimeRange = (startIso: string, endIso: string, locale?: string): string | null => {
  const start = formatShortTime(startIso, locale)
  const end = formatShortTime(endIso, locale)
  return start === null || end === null ? null : `${start} – ${end}`
}

export const formatElapsed = (startedAtIso: string, nowMs: number): string => {
  const minutes = Math.floor((nowMs - Date.parse(startedAtIso)) / MINUTE_MS)
  // A start in the future gives a negative number and also reads "<1m".
  if (Number.isNaN(minutes) || minutes < 1) return "<1m"
  // 125 minutes become 2 and a remainder of 5, padded to "2h 05m".
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${String(minutes % 60).padStart(2, "0")}m`
}

export const formatMinutesLeft = (scheduledEndIso: string, nowMs: number): string | null => {
  const minutes = Math.round((Date.parse(scheduledEndIso) - nowMs) / MINUTE_MS)
  // An end that has passed stays at "0m" instead of going negative.
  return Number.isNaN(minutes) ? null : `${Math.max(0, minutes)}m`
}

export const composeInProgressLabel = (row: {
  readonly displayTitle: string | null
  readonly meta: string
  readonly stopping: boolean
  readonly paused: boolean
}): string => {
  const title = menuTitle(row.displayTitle)
  // A stop under way takes precedence over a pause.
  if (row.stopping) return `⏹ ${title} — Stopping…`
  return row.paused ? `⏸ ${title} — Paused` : `⏹ ${title} — Recording · ${row.meta}`
}

export const composeStopEntryLabel = (title: string | null): string => `Stop · ${menuTitle(title)}`

interface TimedRow {
  readonly title: string
  readonly start: string
  readonly end: string
  readonly locale?: string | undefined
}

export const composeScheduledRowLabel = ({ end, locale, start, title }: TimedRow): string => {
  const range = formatTimeRange(start, end, locale)
  return range === null ? menuTitle(title) : `${menuTitle(title)} — ${range}`
}

/** `status`: what has become of a start, if the user has asked for one. */
export const composeUnrecordedLiveLabel = (row: TimedRow & { readonly status: string | null }): string =>
  row.status === null ? `▶ ${composeScheduledRowLabel(row)}` : `▶ ${menuTitle(row.title)} — ${row.status}`

export const composeCallCardLabel = ({ subtitle, title }: Pick<CallCardModel, "subtitle" | "title">): string =>
  subtitle === "" ? menuTitle(title) : `${menuTitle(title)} — ${subtitle}`

export const composeMenuBarTitle = ([first, ...others]: ReadonlyArray<TrayInProgressFeedEntry>): string | null => {
  if (first === undefined) return null
  const title = displayTitle(first.displayTitle, MENU_BAR_TITLE_BUDGET)
  // Three entries, the first titled A, give "A +2".
  return others.length === 0 ? title : `${title} +${others.length}`
}

/**
 * Takes the first entry in list order that has an end, which needn't be the one that ends soonest.
 */
export const firstScheduledEnd = (entries: ReadonlyArray<TrayInProgressFeedEntry>): string | null =>
  entries.find(({ scheduledEnd }) => scheduledEnd !== null)?.scheduledEnd ?? null

export const buildTooltips = (appName: string): Record<TrayState, string> => ({
  idle: appName,
  active: `${appName} — Listening`,
  no_audio_access: `${appName} — Audio access required`,
  error: `${appName} — Connection error`,
})

export const buildFirstCloseTooltip = (appName: string) => ({
  title: `${appName} is still running`,
  content: "The app stays in your menu bar so it can detect calls.",
})
