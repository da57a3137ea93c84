import type { PerMeetingMode, RecordingMode } from "#contract/capture/recording-mode.ts"

interface Facts {
  readonly hasStarted: boolean
  /** Null for somebody who hasn't set up the desktop app, which would otherwise decide how the meeting is recorded. */
  readonly desktop: { readonly recordingMode: RecordingMode | null } | null
  readonly autoJoinDefault: PerMeetingMode | null
  /** Undefined while the choices can't be read. */
  readonly override: PerMeetingMode | null | undefined
}

export type WebTune = { readonly kind: "none" | "control" } | { readonly kind: "label"; readonly mode: PerMeetingMode }

/** What a browser shows of a meeting's call preference. Once it has begun, only that it isn't recorded. */
export const webTuneOf = ({ autoJoinDefault, desktop, hasStarted, override }: Facts): WebTune => {
  const mode = override === undefined ? null : (override ?? (desktop ? desktop.recordingMode : autoJoinDefault))
  const isOver = hasStarted && mode !== "do_not_record"
  if (isOver) return { kind: "none" }
  if (!desktop) return { kind: "control" }
  return mode === null ? { kind: "none" } : { kind: "label", mode }
}
