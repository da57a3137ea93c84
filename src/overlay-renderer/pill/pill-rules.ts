import type { OverlayPillShowPayload as Pill, PillAction } from "#contract/overlay/overlay.ts"
import type { RecordingMode } from "#contract/capture/recording-mode.ts"

export const supportsPillResize = (userAgent: string): boolean => userAgent.includes("Macintosh")

export const pillAccessibleName = ({ meetingTitle, paused }: Pill): string =>
  paused ? "Orvo is paused" : meetingTitle?.trim() || "Active call"

export const pillWaveformActive = ({ paused, recording }: Pill): boolean => recording && !paused

export const pillWaveformLevel = ({ paused, stopping }: Pill, level: number): number => (stopping || paused ? 0 : level)

export const markTooltip = (speaker: string | null): string =>
  `${speaker ? `${speaker} — ` : ""}Double-click to open Orvo`

interface ControlLabel {
  readonly label: string
  readonly tooltip: string
}

const PRIMARY_CONTROL = {
  pause: { label: "Pause", tooltip: "Orvo will stop transcribing" },
  resume: { label: "Resume", tooltip: "Orvo will start transcribing again" },
  remove: { label: "Remove", tooltip: "Orvo will leave the meeting" },
  add: { label: "Add", tooltip: "Orvo will join the meeting as a participant" },
} satisfies Partial<Record<PillAction, ControlLabel>>

export const primaryActionForPill = ({ mode, paused }: Pick<Pill, "mode" | "paused">): keyof typeof PRIMARY_CONTROL => {
  if (mode === "call_participant") return paused ? "add" : "remove"
  return paused ? "resume" : "pause"
}

export const orvoControlLabel = (mode: RecordingMode, engaged: boolean): ControlLabel =>
  PRIMARY_CONTROL[primaryActionForPill({ mode, paused: !engaged })]

const UNREACHABLE_TOOLTIP = "Orvo can't reach the server — retrying"

/**
 * Names no meeting: its title may come or change later, and the state would be read out again. A pause is confirmed also
 * during an outage, when the button can't offer to resume.
 */
export const pillSpeech = (pill: Pill): string => {
  if (pill.paused) return pillAccessibleName(pill)
  return pill.serverUnreachable ? UNREACHABLE_TOOLTIP : "Orvo is recording this call"
}

/** The row's text button. A pending action is shown only until the call has reached the requested state. */
export const primaryControlFor = (pill: Pill): ControlLabel & { readonly busy: boolean } => {
  const { actionPending, mode, paused, serverUnreachable } = pill
  // Only a pause works without the backend.
  if (serverUnreachable && primaryActionForPill(pill) !== "pause") {
    return { label: "Reconnecting…", tooltip: UNREACHABLE_TOOLTIP, busy: true }
  }
  const { label, tooltip: usualTooltip } = orvoControlLabel(mode, !paused)
  const tooltip = serverUnreachable ? UNREACHABLE_TOOLTIP : usualTooltip
  if (actionPending !== (paused ? "resume" : "pause")) return { label, tooltip, busy: false }
  return { label: paused ? "Resuming…" : "Pausing…", tooltip, busy: true }
}
