import type { RawMediaPlatform, RawMediaSetupRefusal, RawMediaStatus } from "#contract/capture/raw-media.ts"
import { RAW_MEDIA_PLATFORM_TEXTS, RAW_MEDIA_REFUSAL_TEXTS } from "./raw-media-texts.ts"

export interface SetupRow {
  readonly platform: RawMediaPlatform
  /** Null while it isn't known. */
  readonly status: RawMediaStatus | null
  readonly refusal: RawMediaSetupRefusal | null
  readonly isRequesting: boolean
  readonly note: "started" | "granted" | null
}

export interface SetupContext {
  readonly recordingActive: boolean
  readonly captureStateKnown: boolean
  readonly loadFailed: boolean
  /** The main process runs one setup at a time. */
  readonly lockHolder: RawMediaPlatform | null
}

type SetupAction = "set-up" | "retry" | "re-run"

export const RAW_MEDIA_ACTION_FOR_STATUS: Readonly<Record<RawMediaStatus, SetupAction | null>> = {
  granted: null,
  not_requested: "set-up",
  denied: "retry",
  not_installed: "retry",
  error: "retry",
}

const actionOf = ({ platform, status }: SetupRow, { loadFailed }: SetupContext): SetupAction | null => {
  if (status === null) return loadFailed ? "set-up" : null
  // It was set up for the default browser of that day.
  return platform === "meet" && status === "granted" ? "re-run" : RAW_MEDIA_ACTION_FOR_STATUS[status]
}

const buttonTexts = (action: SetupAction | "busy", label: string) =>
  ({
    "set-up": { actionLabel: "Set up", actionAriaLabel: `Set up ${label}` },
    retry: { actionLabel: "Try again", actionAriaLabel: `Try ${label} setup again` },
    "re-run": { actionLabel: "Set up again", actionAriaLabel: `Set up ${label} again` },
    busy: { actionLabel: "Setting up…", actionAriaLabel: `Setting up ${label}` },
  })[action]

const isLockedByOther = ({ platform }: SetupRow, { lockHolder }: SetupContext): boolean =>
  lockHolder !== null && lockHolder !== platform

const detailsOf = (row: SetupRow, context: SetupContext, hasAction: boolean) => {
  const { captureStateKnown, loadFailed, recordingActive } = context
  const { denied, notInstalled } = RAW_MEDIA_PLATFORM_TEXTS[row.platform]
  const waitsForOther = isLockedByOther(row, context) && captureStateKnown && !recordingActive
  const details: ReadonlyArray<readonly [applies: boolean, text: string, isProblem?: true]> = [
    [row.status === null && loadFailed, "Couldn't check the current status."],
    [row.status === "denied", denied, true],
    [row.status === "error", "Setup didn't finish.", true],
    [row.status === "not_installed", notInstalled],
    [hasAction && recordingActive, "Unavailable while you're recording."],
    [hasAction && !captureStateKnown, "Checking whether you're recording…"],
    [hasAction && waitsForOther, "Another setup is finishing. Try again when it's done."],
  ]
  return details.filter(([applies]) => applies).map(([, text, isProblem = false]) => ({ text, isProblem }))
}

const progressOf = ({ isRequesting, note, platform }: SetupRow, { lockHolder }: SetupContext): string | null => {
  const { label } = RAW_MEDIA_PLATFORM_TEXTS[platform]
  if (isRequesting || (note === null && lockHolder === platform)) return `Setting up ${label}…`
  return note && (note === "started" ? "Setup started. Approve any macOS prompt." : `${label} is set up.`)
}

export const speakerAccuracyRowModel = (row: SetupRow, context: SetupContext) => {
  const { platform, refusal } = row
  const { description, label } = RAW_MEDIA_PLATFORM_TEXTS[platform]
  const action = actionOf(row, context)
  const isBusy = row.isRequesting || context.lockHolder === platform
  const isSaidByDetail = refusal === "recording_active" && context.recordingActive
  const refusalText = refusal === null || isSaidByDetail ? null : RAW_MEDIA_REFUSAL_TEXTS[refusal]
  return {
    platform,
    label,
    description,
    isOn: row.status === "granted",
    canRequest: action !== null,
    ...buttonTexts(isBusy ? "busy" : (action ?? "set-up"), label),
    isRequesting: isBusy,
    isBlocked: context.recordingActive || !context.captureStateKnown || isLockedByOther(row, context),
    details: detailsOf(row, context, action !== null),
    liveMessage: refusalText ?? progressOf(row, context),
    liveIsProblem: refusalText !== null,
  }
}

export type SpeakerAccuracyRowModel = ReturnType<typeof speakerAccuracyRowModel>
