import type { CaptureLevelSource } from "#web/desktop/level/capture-levels.ts"
import type { CaptureVariant } from "./capture-chip.tsx"
import type { CaptureCommand, CaptureControlState, CaptureMode, CaptureTransition } from "./capture-control-rules.ts"

/** What the caller knows about the call. */
export interface CaptureFacts {
  readonly mode: CaptureMode
  readonly state: CaptureControlState
  readonly threadId: string
  readonly level?: number | undefined
  readonly levelSource?: CaptureLevelSource | undefined
  readonly onOpenTranscript?: (() => void) | undefined
  /** False while there is no session whose transcript could be opened. */
  readonly transcriptBound?: boolean | undefined
  readonly transcriptOpen?: boolean | undefined
  readonly serverUnreachable?: boolean | undefined
  /** Whether this computer makes the notetaker's recording. By default, the desktop app does, and a browser doesn't. */
  readonly isRecordedHere?: boolean | undefined
  /** The waiting bot was added by hand, not by auto-join. */
  readonly waitingRoomRemovable?: boolean | undefined
}

/** The props of both versions of the capture control. */
export interface CaptureControlProps extends CaptureFacts {
  readonly isRecordedHere: boolean
  readonly variant: CaptureVariant
  readonly pending: CaptureTransition | null
  readonly commands: Readonly<Record<CaptureCommand, () => void>>
}
