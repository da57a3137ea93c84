/*
 * Builds whole menus from small changes to the default context and compares them, line by line,
 * with what the user would read. `read` turns the items into strings, so order, separators, check
 * marks and disabled rows are all covered, but ids and the effect of clicks are not. The clock is
 * fixed at 7 minutes, and the zone and locale are set so that times come out the same on every
 * computer.
 */
import { expect, it } from "vitest"
import { botEntry, captureEntry, inTimeZone, iso, MINUTE, ROOM } from "../meetings.fixture.ts"
import { DEFAULT_CONTEXT, type TrayContext } from "./tray-context.ts"
import { buildMenuTemplate, type TrayCallbacks } from "./tray-menu-template.ts"

/**
 * Answers any property with a function that does nothing, so new callbacks need no change here.
 */
const callbacks = new Proxy({} as TrayCallbacks, { get: () => () => {} })

/** The menu as the user reads it, with disabled items in brackets. */
const read = (context: Partial<TrayContext>) =>
  buildMenuTemplate({ ...DEFAULT_CONTEXT, ...context }, callbacks, "Orvo", { nowMs: 7 * MINUTE, locale: "de-DE" }).map(
    ({ checked, click, enabled = true, label, type }) => {
      if (type === "separator") return "---"
      if (type === "checkbox") return `${checked ? "☑" : "☐"} ${label}`
      // A row without a click is bracketed even if it isn't marked as disabled, because choosing
      // it would do nothing.
      return enabled && click ? label : `(${label})`
    },
  )

/**
 * Closes each menu, whatever the context, so the cases below list just what comes before it.
 */
const FOOT = ["---", "Open Orvo", "Settings", "Check for updates", "---", "Quit Orvo"]
/**
 * At 7 minutes past the start, an end at 30 leaves the "Ends in 23m" expected below.
 */
const TIMES = { scheduledStart: iso(0), scheduledEnd: iso(30 * MINUTE) }
const live = (id: string) => ({ calendarEventId: id, seriesId: null, title: id, meetingLink: ROOM, ...TIMES })
/**
 * Starts an hour after time 0, so its range reads 1:00 – 1:30.
 */
const planned = (id: string) => ({ calendarEventId: id, title: id, start: iso(60 * MINUTE), end: iso(90 * MINUTE) })

// Some cases combine rules. The title of 41 letters is one over the budget and loses its last
// letter. A pause or a stop of the capture leaves the bots' rows as they are. C is both pending
// and requested, and the requested text wins. The planned A is already being recorded, so "Up
// next" disappears along with its header.
it.each<[string, Partial<TrayContext>, Array<string>]>([
  ["nothing known", {}, []],
  ["the agent's mode", { recordingMode: "call_participant", autoJoinEnabled: true }, ["☑ Auto-join calls"]],
  ["notetaker mode", { recordingMode: "notetaker" }, ["Start transcribing", "☐ Start ad-hoc calls automatically"]],
  [
    "a start under way",
    { recordingMode: "notetaker", isRecording: true, adHocBehavior: "always_on" },
    ["☑ Start ad-hoc calls automatically"],
  ],
  [
    "several recordings",
    { entries: [botEntry("A", TIMES), botEntry("b".repeat(41)), captureEntry("C")], isPaused: true },
    [
      "(In progress)",
      "⏹ A — Recording · 0:00 – 0:30",
      `⏹ ${"b".repeat(40)}… — Recording · 7m`,
      "⏸ C — Paused",
      "Stop all transcribing",
      "---",
    ],
  ],
  [
    "on-call actions and a stop under way",
    { entries: [captureEntry("A"), botEntry("B", TIMES)], isStopping: true, onCallActionsEnabled: true },
    [
      "(In progress)",
      "(Ends in 23m)",
      "(⏹ A — Stopping…)",
      "(Stop · A)",
      "⏹ B — Recording · 0:00 – 0:30",
      "Stop · B",
      "Stop all transcribing",
      "---",
    ],
  ],
  [
    "a recording whose user has signed out",
    { entries: [captureEntry("A")], isOwnerAway: true, onCallActionsEnabled: true },
    ["(In progress)", "⏹ A — Recording · 7m", "---"],
  ],
  [
    "live meetings",
    { liveRows: [live("A"), live("B"), live("C")], pendingStartKeys: new Set(["B", "C"]), requestedEventIds: ["C"] },
    ["(In progress)", "▶ A — 0:00 – 0:30", "(▶ B — Starting…)", "(▶ C — Starts when you join)", "---"],
  ],
  ["no web app", { liveRows: [live("A")], rendererAlive: false }, ["(In progress)", "(▶ A — 0:00 – 0:30)", "---"]],
  [
    "the day's last meeting joined early",
    { entries: [botEntry("A", { matchedCalendarEventId: "A" })], upNext: [planned("A")], tomorrow: [planned("B")] },
    ["(In progress)", "⏹ A — Recording · 7m", "---", "(Tomorrow)", "(B — 1:00 – 1:30)", "---"],
  ],
])("builds the menu for %s", (_name, context, expected) =>
  inTimeZone("UTC", () => expect(read(context)).toEqual([...expected, ...FOOT])),
)
