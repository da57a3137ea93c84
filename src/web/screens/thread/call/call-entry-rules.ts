import type { Stage } from "#web/meetings/live/meeting-state.ts"
import type { AgendaState } from "#web/library/agenda/use-meeting-agenda.ts"
import type { CaptureControlState } from "#web/meetings/capture/capture-control-rules.ts"
import type { AgendaCta } from "../header/meeting-bar-rules.ts"
import type { CallAction } from "../header/thread-call-entry.tsx"
import type { ThreadCall } from "./thread-call.ts"

const OFF_CALL: ReadonlySet<CaptureControlState> = new Set(["notOnCall", "neverAdded", "joinFailed"])

/** Whether the composer shows how Orvo attends the call. Only on-call actions put it there. */
export const shouldShowCaptureIndicator = ({
  capture,
  stage,
}: Pick<ThreadCall, "capture"> & { readonly stage: Pick<ThreadCall["stage"], "mode" | "stage"> }): boolean => {
  if (!capture?.settled) return false
  return !OFF_CALL.has(capture.state) || (stage.mode !== "do_not_record" && stage.stage === "live")
}

interface EntryFacts {
  readonly call: Pick<ThreadCall, "capture" | "stage">
  readonly hasCaptureIndicator: boolean
  readonly areSessionsRestored: boolean
  /** A bot is in some call. */
  readonly hasActiveSession: boolean
  readonly practice: { readonly practice: boolean; readonly orvoBroughtOn: boolean; readonly ended: boolean }
}

/** Whether the header offers to bring Orvo into a call. */
export const callEntryOf = (facts: EntryFacts): CallAction => {
  const { capture, stage } = facts.call
  const { ended, orvoBroughtOn, practice } = facts.practice
  if (!stage.settled) return { kind: "none" }
  if (practice) return { kind: orvoBroughtOn || ended ? "none" : "start" }
  // A notetaker that hasn't started has an empty indicator, from which nobody could start it.
  const isIndicatorSeen = facts.hasCaptureIndicator && capture?.state !== "neverStarted"
  const canStart =
    capture?.settled &&
    facts.areSessionsRestored &&
    !isIndicatorSeen &&
    !facts.hasActiveSession &&
    stage.mode !== "do_not_record"
  return { kind: canStart ? "start" : "none" }
}

/** Null where the header has no agenda button. */
export const agendaCtaLabel = (
  agendaState: Pick<AgendaState, "agenda" | "hasError" | "isLoading"> | null,
  stage: Stage | null,
): AgendaCta["label"] | null => {
  if (!agendaState || stage === null) return null
  if (agendaState.agenda || (agendaState.hasError && !agendaState.isLoading)) return "View agenda"
  // Nobody prepares for a call that is over.
  if (stage === "ended") return null
  return agendaState.isLoading ? "Agenda" : "Create agenda"
}
