/*
 * Draws the floating notices for the steps of an app update, from checking to ready or failed.
 * Versions, busy flags and callbacks come in as props, and clicks go out through the callbacks.
 * Nothing here keeps state, so a notice goes away when its parent stops rendering it. Two small
 * button components keep dismissing and busy behaviour alike across the notices.
 */
import type { UpdateMode } from "#contract/shell/update.ts"
import { Button } from "#design-system/controls/button.tsx"
import { FloatingNotice } from "../notices/floating-notice.tsx"
import { UPDATE_RECORDING_BLOCKED_TEXT } from "./update-texts.ts"

interface Dismissible {
  readonly onDismiss: () => void
}

const DismissButton = ({ ariaLabel, onDismiss }: Dismissible & { readonly ariaLabel: string }) => (
  <Button type="button" variant="secondary" size="sm" aria-label={ariaLabel} onClick={onDismiss}>
    Dismiss
  </Button>
)

interface ActionProps {
  readonly ariaLabel: string
  readonly label: string
  readonly busyLabel: string
  readonly isBusy: boolean
  readonly onClick: () => void
}

/**
 * The button is disabled while busy, which blocks a second click, and its visible label changes to
 * busyLabel. The ariaLabel stays the same in both states.
 */
const ActionButton = ({ ariaLabel, label, busyLabel, isBusy, onClick }: ActionProps) => (
  <Button type="button" size="sm" aria-label={ariaLabel} disabled={isBusy} onClick={onClick}>
    {isBusy ? busyLabel : label}
  </Button>
)

const OFFER = { icon: "ph:arrow-circle-down", tone: "info", actionable: true } as const
const FAILURE = { icon: "ph:x-circle", tone: "destructive", actionable: true } as const
const APPROVAL_HINT = "Installing may ask for administrator approval."

/**
 * The keys double as the type of the phase prop, so a new phase needs its texts here before it can
 * be passed. The chosen entry is spread into the notice as heading and description.
 */
const PROGRESS_TEXTS = {
  checking: { heading: "Checking for updates", description: "Looking for a newer version..." },
  downloading: { heading: "Downloading update", description: "A new version is on its way..." },
}

export const UpdateProgressNotice = ({
  phase,
  onDismiss,
}: Dismissible & { readonly phase: keyof typeof PROGRESS_TEXTS }) => (
  <FloatingNotice
    icon="ph:arrows-clockwise"
    tone="info"
    spin
    ariaLabel={PROGRESS_TEXTS[phase].heading}
    {...PROGRESS_TEXTS[phase]}
  >
    <DismissButton ariaLabel="Dismiss update progress notification" onDismiss={onDismiss} />
  </FloatingNotice>
)

interface OfferProps extends Dismissible {
  readonly version: string
  readonly installing: boolean
  /** A recording has kept the last attempt from installing. */
  readonly blocked: boolean
}

/**
 * A refused attempt replaces the version text. With version 2 and blocked false the description
 * starts "Orvo 2 is available."; with blocked true it asks the user to finish the call first. The
 * install button stays in both cases, so the user can try again.
 */
export const UpdateAvailableNotice = (props: OfferProps & { readonly onInstall: () => void }) => (
  <FloatingNotice
    {...OFFER}
    ariaLabel="Application update available to install"
    heading="Update available"
    description={
      props.blocked
        ? "Orvo is recording a meeting right now, so it didn't install. Finish the call, then install the update."
        : `Orvo ${props.version} is available. ${APPROVAL_HINT}`
    }
  >
    <DismissButton ariaLabel="Dismiss update available notification" onDismiss={props.onDismiss} />
    <ActionButton
      ariaLabel="Download and install update now"
      label="Install now"
      busyLabel="Installing..."
      isBusy={props.installing}
      onClick={props.onInstall}
    />
  </FloatingNotice>
)

interface ReadyProps extends OfferProps {
  readonly mode: UpdateMode | null
  /**
   * Without a callback the notice has no install button and can just be dismissed.
   */
  readonly onInstall?: (() => void) | undefined
}

/**
 * The refusal comes first because it explains why the last install attempt had no effect.
 * Otherwise managed-install mentions approval, and other modes, including null before the mode is
 * known, say that the version installs on the next restart.
 */
const readyText = ({ blocked, mode, version }: ReadyProps): string => {
  if (blocked) return UPDATE_RECORDING_BLOCKED_TEXT
  return mode === "managed-install"
    ? `Version ${version} is downloaded. ${APPROVAL_HINT}`
    : `Version ${version} installs on next restart.`
}

export const UpdateReadyNotice = (props: ReadyProps) => (
  <FloatingNotice
    {...OFFER}
    ariaLabel="Application update available"
    heading="Update ready"
    description={readyText(props)}
  >
    <DismissButton ariaLabel="Dismiss update notification" onDismiss={props.onDismiss} />
    {props.onInstall && (
      <ActionButton
        ariaLabel="Install update and restart app"
        label="Install and Restart"
        busyLabel="Installing..."
        isBusy={props.installing}
        onClick={props.onInstall}
      />
    )}
  </FloatingNotice>
)

interface FailedProps extends Dismissible {
  readonly retrying: boolean
  readonly onRetry: () => void
}

export const UpdateFailedNotice = ({ retrying, onRetry, onDismiss }: FailedProps) => (
  <FloatingNotice
    {...FAILURE}
    ariaLabel="Application update failed to install"
    heading="Update didn't install"
    description="We tried to install the update and it failed. Retry to download a fresh copy — you'll need to restart to finish."
  >
    <DismissButton ariaLabel="Dismiss update failure notification" onDismiss={onDismiss} />
    <ActionButton
      ariaLabel="Retry update install"
      label="Retry"
      busyLabel="Retrying..."
      isBusy={retrying}
      onClick={onRetry}
    />
  </FloatingNotice>
)

/**
 * There is no retry button, because the reducer ignores later update events in this phase and
 * dismissing is the one action left.
 */
export const UpdatePermissionBlockedNotice = ({ onDismiss }: Dismissible) => (
  <FloatingNotice
    {...FAILURE}
    ariaLabel="Application update blocked by machine permissions"
    heading="Update couldn't be installed"
    description="There was an error with the update. We don't have permissions on your machine to fix it. Please contact support for help resolving the problem."
  >
    <DismissButton ariaLabel="Dismiss update permission notification" onDismiss={onDismiss} />
  </FloatingNotice>
)

/**
 * Needs no dismiss button, because the state leaves this phase by itself after
 * UP_TO_DATE_NOTICE_MS.
 */
export const UpToDateNotice = () => (
  <FloatingNotice
    icon="ph:check-circle"
    tone="success"
    ariaLabel="App is up to date"
    heading="You're on the latest version"
    description="No update available right now."
  />
)
