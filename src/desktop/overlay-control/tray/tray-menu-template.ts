/*
 * Builds the tray's menu from a context, as a plain list of items. `buildMenuTemplate` joins
 * sections from top to bottom: the call card, what is in progress, the scheduled meetings, the
 * start item and the mode's toggle, then the fixed items at the foot. A section with nothing to
 * show returns an empty list, and so leaves no stray header or separator. Clicks close over the
 * entry, row or card they were drawn from and pass it to the callbacks. Nothing is stored here,
 * and the time comes in as a parameter, so the same input gives the same labels.
 */
import {
  CALL_CARD_ACTION_LABEL,
  type CallCardActionId,
  type CallCardModel,
  START_TRANSCRIBING_LABEL,
} from "#contract/overlay/call-card.ts"
import { START_REQUESTED_LABEL } from "#contract/capture/requested-start-texts.ts"
import type { AdHocBehavior } from "#contract/capture/recording-mode.ts"
import type { TrayInProgressFeedEntry } from "#contract/overlay/tray.ts"
import type { TrayMenuItem } from "../../platform/tray.ts"
import type { TrayContext, TrayLiveRow, TrayScheduledRow } from "./tray-context.ts"
import {
  composeCallCardLabel,
  composeInProgressLabel,
  composeScheduledRowLabel,
  composeStopEntryLabel,
  composeUnrecordedLiveLabel,
  firstScheduledEnd,
  formatElapsed,
  formatMinutesLeft,
  formatTimeRange,
} from "./tray-labels.ts"

export interface TrayCallbacks {
  readonly onLeftClick: () => void
  readonly onCallCardAction: (actionId: CallCardActionId, card: CallCardModel) => void
  readonly onCloseCallCard: () => void
  readonly onStartLiveMeeting: (row: TrayLiveRow) => void
  readonly onStartTranscribing: () => void
  readonly onStopEntry: (entry: TrayInProgressFeedEntry) => void
  readonly onOpenEntry: (entry: TrayInProgressFeedEntry) => void
  readonly onStopAll: () => void
  readonly onSettings: () => void
  readonly onCheckForUpdates: () => void
  readonly onToggleAutoJoin: (next: boolean) => void
  readonly onToggleAdHoc: (next: AdHocBehavior) => void
  readonly onOpen: () => void
  readonly onQuit: () => void
}

interface Render {
  readonly nowMs: number
  readonly locale?: string
}

interface Drawing extends Render {
  readonly context: TrayContext
  readonly callbacks: TrayCallbacks
}

type Items = ReadonlyArray<TrayMenuItem>

/**
 * Ids are part of the comparison that decides whether the menu is replaced, so they have to stay
 * the same from one drawing to the next.
 */
const separator = (id: string): TrayMenuItem => ({ id, label: "", type: "separator" })
const note = (id: string, label: string): TrayMenuItem => ({ id, label, enabled: false })
/**
 * Returns either `enabled: false` or a click, not both, so a disabled row has no action attached.
 */
const clickableUnless = (disabled: boolean, click: () => void) => (disabled ? { enabled: false } : { click })

/** The countdown to the scheduled end. It is shown only with the on-call actions. */
export const minutesLeftOf = ({ entries, onCallActionsEnabled }: TrayContext, nowMs: number): string | null => {
  // Uses the first entry that has an end. The menu's "Ends in" row and the menu bar title both
  // call this, so they follow the same rule.
  const end = onCallActionsEnabled ? firstScheduledEnd(entries) : null
  return end === null ? null : formatMinutesLeft(end, nowMs)
}

const callCardSection = ({ callbacks, context: { callCard } }: Drawing): Items =>
  callCard
    ? [
        // The id names the meeting, so that the menu is replaced with a card that reads the same.
        note(`call-card-header:${callCard.calendarEventId}`, composeCallCardLabel(callCard)),
        ...callCard.actions.map((action) => ({
          id: `call-card:${action}`,
          label: CALL_CARD_ACTION_LABEL[action],
          // Passes the card that was drawn, so the action applies to the meeting the user saw even
          // if another card has come up since.
          click: () => callbacks.onCallCardAction(action, callCard),
        })),
        { id: "call-card:close", label: "Dismiss", click: callbacks.onCloseCallCard },
        separator("sep-call-card"),
      ]
    : []

/**
 * Gives one row that stops the recording or, with the on-call actions, a row that opens the call
 * followed by one that stops it.
 */
const entryItems = (entry: TrayInProgressFeedEntry, { callbacks, context, locale, nowMs }: Drawing): Items => {
  const { displayTitle, key, scheduledEnd, scheduledStart } = entry
  const isLocal = entry.kind === "desktop_capture"
  // The capture on this computer has a single flag in the context, while other entries are looked
  // up by key, so stopping one of them leaves the others clickable.
  const stopping = isLocal ? context.isStopping : context.stoppingKeys.has(key)
  const paused = isLocal && context.isPaused === true
  const range = scheduledStart && scheduledEnd ? formatTimeRange(scheduledStart, scheduledEnd, locale) : null
  // The scheduled range is preferred. Without both times, or if one is unreadable, the time since
  // the start is shown: "7m" at 7 minutes in.
  const meta = range ?? formatElapsed(entry.startedAt, nowMs)

  const label = composeInProgressLabel({ displayTitle, meta, stopping, paused })
  const row = { id: `in-progress:${key}`, label, image: "live-dot" } as const
  // Shared by both layouts, so that a stop under way can't be asked for again from either.
  const stops = clickableUnless(stopping, () => callbacks.onStopEntry(entry))
  // Another user can stop the capture on their computer, but not open its call.
  const opensCall = context.onCallActionsEnabled && !(isLocal && context.isOwnerAway)
  if (!opensCall) return [{ ...row, ...stops }]
  // While stopping, both rows are disabled, the one that opens the call included.
  return [
    { ...row, ...clickableUnless(stopping, () => callbacks.onOpenEntry(entry)) },
    { id: `stop:${key}`, label: composeStopEntryLabel(displayTitle), ...stops },
  ]
}

const liveRowItem = (row: TrayLiveRow, { callbacks, context, locale }: Drawing): TrayMenuItem => {
  const { calendarEventId, scheduledEnd: end, scheduledStart: start, title } = row
  // Gives the label if the meeting is requested and a falsy value if not, so that the next line
  // can fall through to the pending start.
  const requested = context.requestedEventIds?.includes(calendarEventId) && START_REQUESTED_LABEL
  // Requested comes first: a meeting that is both requested and pending shows the requested text.
  const status = requested || (context.pendingStartKeys?.has(calendarEventId) ? "Starting…" : null)
  return {
    id: `live:${calendarEventId}`,
    label: composeUnrecordedLiveLabel({ title, start, end, status, locale }),
    image: "live-dot-hollow",
    ...clickableUnless(status !== null || context.rendererAlive === false, () => callbacks.onStartLiveMeeting(row)),
  }
}

const inProgressSection = (drawing: Drawing): Items => {
  const { callbacks, context, nowMs } = drawing
  const { entries, liveRows = [] } = context
  // Without this, the header and separator would be shown with nothing between them.
  if (entries.length === 0 && liveRows.length === 0) return []
  const minutesLeft = minutesLeftOf(context, nowMs)
  // "Stop all" needs two entries, since one already has its own stop. Live rows don't count
  // towards them, as they aren't being recorded.
  return [
    note("in-progress-header", "In progress"),
    ...(minutesLeft === null ? [] : [note("ends-in", `Ends in ${minutesLeft}`)]),
    ...entries.flatMap((entry) => entryItems(entry, drawing)),
    ...(entries.length < 2 ? [] : [{ id: "stop-all", label: "Stop all transcribing", click: callbacks.onStopAll }]),
    ...liveRows.map((row) => liveRowItem(row, drawing)),
    separator("sep-in-progress"),
  ]
}

const scheduledSection = (
  prefix: string,
  header: string,
  rows: ReadonlyArray<TrayScheduledRow>,
  { context, locale }: Drawing,
): Items => {
  // A meeting that was joined early is already listed as in progress.
  const claimed = new Set(context.entries.map(({ matchedCalendarEventId }) => matchedCalendarEventId))
  // Scheduled rows are notes: they inform and can't be clicked.
  const items = rows
    .filter(({ calendarEventId }) => !claimed.has(calendarEventId))
    .map((row) => note(`${prefix}:${row.calendarEventId}`, composeScheduledRowLabel({ ...row, locale })))
  // Tested after the filter, so a section whose one meeting is already in progress vanishes with
  // its header.
  return items.length === 0 ? [] : [note(`${prefix}-header`, header), ...items, separator(`sep-${prefix}`)]
}

/**
 * Offered in notetaker mode while nothing is recorded. `isRecording` is checked besides the
 * entries because it can be true before there is an entry, and a card with the same action would
 * show it twice.
 */
const startItem = ({ callbacks, context }: Drawing): Items =>
  context.recordingMode === "notetaker" &&
  !context.isRecording &&
  context.entries.length === 0 &&
  !context.callCard?.actions.includes("start_transcribing")
    ? [{ id: "start-transcribing", label: START_TRANSCRIBING_LABEL, click: callbacks.onStartTranscribing }]
    : []

const modeToggle = ({ callbacks, context }: Drawing): Items => {
  // The click sends the opposite of the value that was drawn. The check mark changes when a
  // context with the new setting is drawn.
  const checkbox = (id: string, label: string, checked: boolean, onToggle: (next: boolean) => void): Items => [
    { id, label, type: "checkbox", checked, click: () => onToggle(!checked) },
  ]
  switch (context.recordingMode) {
    case "call_participant":
      return checkbox("toggle-auto-join", "Auto-join calls", context.autoJoinEnabled, callbacks.onToggleAutoJoin)
    case "notetaker":
      // Any behaviour other than "always_on" is drawn as unchecked, and unchecking chooses
      // "ask_every_time".
      return checkbox(
        "toggle-ad-hoc",
        "Start ad-hoc calls automatically",
        context.adHocBehavior === "always_on",
        (on) => callbacks.onToggleAdHoc(on ? "always_on" : "ask_every_time"),
      )
    // There is no toggle while the mode isn't known.
    case null:
      return []
  }
}

export const buildMenuTemplate = (
  context: TrayContext,
  callbacks: TrayCallbacks,
  appName: string,
  render: Render = { nowMs: Date.now() },
): Items => {
  // One `nowMs` serves the whole menu, so the countdown and the elapsed times agree. Without a
  // `locale`, times follow the runtime's default.
  const drawing = { context, callbacks, ...render }
  return [
    ...callCardSection(drawing),
    ...inProgressSection(drawing),
    ...scheduledSection("up-next", "Up next", context.upNext, drawing),
    ...scheduledSection("tomorrow", "Tomorrow", context.tomorrow, drawing),
    ...startItem(drawing),
    ...modeToggle(drawing),
    separator("sep-toggle"),
    { id: "open", label: `Open ${appName}`, click: callbacks.onOpen },
    { id: "settings", label: "Settings", click: callbacks.onSettings },
    { id: "check-for-updates", label: "Check for updates", click: callbacks.onCheckForUpdates },
    separator("sep-quit"),
    { id: "quit", label: `Quit ${appName}`, click: callbacks.onQuit },
  ]
}
