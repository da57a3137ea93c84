import type { ManualStartSurface } from "#contract/shell/desktop-event.ts"
import type { ThreadId } from "#contract/common/identifiers.ts"
import type { ManualStartContext } from "#contract/capture/manual-start.ts"

/** Fields that the caller left out are sent as null. */
export const toStartContextPayload = (context: ManualStartContext): ManualStartContext => {
  if (context.kind === "tray_meeting") return { threadId: null, ...context }
  if (context.kind === "thread") return { calendarEventId: null, seriesId: null, meetingLink: null, ...context }
  return context
}

export const startContextThreadId = (context: ManualStartContext): ThreadId | null =>
  "threadId" in context ? (context.threadId ?? null) : null

const SURFACES: Readonly<Record<ManualStartContext["kind"], ManualStartSurface>> = {
  home: "home",
  workspace: "workspaces",
  threads_list: "header",
  thread: "header",
  tray_meeting: "tray",
  meeting_intent: "tray",
}

export const manualStartSurface = ({ kind }: ManualStartContext): ManualStartSurface => SURFACES[kind]

export const manualStartPlacement = ({ kind }: ManualStartContext) => (kind === "thread" ? "in_thread" : "new_thread")

export const manualStartLogSurface = (context: ManualStartContext) =>
  context.kind === "meeting_intent" ? context.surface : manualStartSurface(context)
