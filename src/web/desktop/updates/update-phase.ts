/**
 * Decides which step of an update is shown, as pure functions without timers. reduceUpdatePhase
 * takes the current phase, an event and the remembered versions and gives the next phase;
 * toUpdateView then maps it to what the screens draw. The caller must run rememberVersions on the
 * new phase, so that a check which replaces Ready, Failed or Available can bring it back later. A
 * dismissed phase stays in place with a flag, which lets a repeated event be told from a new one.
 */
export type UpdatePhase =
  | { readonly _tag: "Idle" | "UpToDate" | "CheckFailed" }
  | { readonly _tag: "Checking" | "Downloading" | "PermissionBlocked"; readonly dismissed: boolean }
  | { readonly _tag: "Available" | "Ready" | "Failed"; readonly version: string; readonly dismissed: boolean }

/**
 * Ties a dismissal to the phases it may hide, so a late click can't hide the notice that replaced
 * the clicked one: dismissFailed during Ready 2 leaves Ready 2 shown. The satisfies clause checks
 * the tags yet keeps the exact keys for Dismissal.
 */
const DISMISSED_BY = {
  dismissProgress: ["Checking", "Downloading"],
  dismissAvailable: ["Available"],
  dismissReady: ["Ready"],
  dismissFailed: ["Failed"],
  dismissPermissionBlocked: ["PermissionBlocked"],
} satisfies Record<string, ReadonlyArray<UpdatePhase["_tag"]>>

type Dismissal = keyof typeof DISMISSED_BY

export type UpdateEvent =
  | { readonly _tag: "checking" | "downloading" | "upToDate" | "upToDateExpired" }
  | { readonly _tag: "checkSettled" | "checkFailed" | "permissionBlocked" }
  | { readonly _tag: "available" | "ready" | "installFailed"; readonly version: string }
  | { readonly _tag: Dismissal }

/** A check replaces the shown phase while it runs. These versions restore it afterwards. */
export interface RememberedVersions {
  readonly ready: string | null
  readonly failed: string | null
  readonly available: string | null
}

export const IDLE: UpdatePhase = { _tag: "Idle" }
export const NOTHING_REMEMBERED: RememberedVersions = { ready: null, failed: null, available: null }

export const rememberVersions = (remembered: RememberedVersions, phase: UpdatePhase): RememberedVersions => {
  switch (phase._tag) {
    case "Ready":
      return { ...NOTHING_REMEMBERED, ready: phase.version }
    case "Failed":
      // Dismissing a failure also forgets it, so the next check won't bring it back. A dismissed
      // Ready is still remembered and does come back after a check.
      return { ...remembered, ready: null, failed: phase.dismissed ? null : phase.version }
    case "Available":
      return { ...remembered, available: phase.version }
    case "UpToDate":
      return { ...remembered, available: null }
    default:
      return remembered
  }
}

export const isInProgress = ({ _tag }: UpdatePhase): boolean => _tag === "Checking" || _tag === "Downloading"

/** The version that a restart would install. */
export const readyVersionOf = (phase: UpdatePhase, remembered: RememberedVersions): string | null => {
  if (phase._tag === "Ready") return phase.version
  // A ready version outlives a check in memory, so Ready 2 followed by Checking still gives 2.
  return isInProgress(phase) || phase._tag === "Available" || phase._tag === "UpToDate" ? remembered.ready : null
}

const shown = (_tag: "Available" | "Ready" | "Failed", version: string): UpdatePhase => ({
  _tag,
  version,
  dismissed: false,
})

/**
 * Ready and Failed clear each other's version in rememberVersions, so at most one of the two is
 * set here. The restored phase starts undismissed.
 */
const restored = ({ failed, ready }: RememberedVersions): UpdatePhase | null => {
  if (failed !== null) return shown("Failed", failed)
  return ready === null ? null : shown("Ready", ready)
}

const dismiss = (phase: UpdatePhase, dismissal: Dismissal): UpdatePhase =>
  "dismissed" in phase && DISMISSED_BY[dismissal].some((tag) => tag === phase._tag)
    ? { ...phase, dismissed: true }
    : phase

export interface PhaseContext {
  readonly remembered: RememberedVersions
  /** The "Update required" screen shows that a check failed; the notices go back to the available version instead. */
  readonly isForceUpgradeRaised: boolean
}

/**
 * A remembered failure or ready version wins over the failed check. With just available 2
 * remembered, the result is Available 2, or CheckFailed while a forced upgrade is raised.
 */
const afterFailedCheck = ({ remembered, isForceUpgradeRaised }: PhaseContext): UpdatePhase =>
  restored(remembered) ??
  (remembered.available === null || isForceUpgradeRaised
    ? { _tag: "CheckFailed" }
    : shown("Available", remembered.available))

/** Returns the same object when the event changes nothing. */
export const reduceUpdatePhase = (phase: UpdatePhase, event: UpdateEvent, context: PhaseContext): UpdatePhase => {
  // No update can succeed on such a machine, so nothing else is worth a notice.
  if (phase._tag === "PermissionBlocked" && event._tag !== "dismissPermissionBlocked") return phase
  const { remembered } = context
  switch (event._tag) {
    case "checking":
      return { _tag: "Checking", dismissed: false }
    case "downloading":
      return { _tag: "Downloading", dismissed: false }
    case "ready":
      // Returning the old object keeps its dismissed flag: a repeated ready 2 stays hidden after
      // dismissal, while ready 3 is shown.
      return phase._tag === "Ready" && phase.version === event.version ? phase : shown("Ready", event.version)
    case "available":
      // A ready version outranks an offer, even a newer one: Ready 2 stays when available 3
      // arrives.
      return phase._tag === "Ready" ? phase : shown("Available", event.version)
    case "upToDate":
      // Keeping the same object stops a repeated event from restarting the expiry timer.
      return phase._tag === "UpToDate" ? phase : { _tag: "UpToDate" }
    case "upToDateExpired":
      return phase._tag === "UpToDate" ? (restored(remembered) ?? IDLE) : phase
    case "checkSettled":
      // The check may already have ended in another phase, such as UpToDate, which a late settle
      // must not overwrite.
      return isInProgress(phase) ? (restored(remembered) ?? IDLE) : phase
    case "checkFailed":
      return isInProgress(phase) ? afterFailedCheck(context) : phase
    case "installFailed": {
      // A failure of version 1 is ignored while 2 is ready, even during a check. With no ready
      // version the fallback makes both sides equal, so the failure is shown.
      const isSuperseded = (readyVersionOf(phase, remembered) ?? event.version) !== event.version
      return isSuperseded ? phase : shown("Failed", event.version)
    }
    case "permissionBlocked":
      return { _tag: "PermissionBlocked", dismissed: false }
    default:
      return dismiss(phase, event._tag)
  }
}

export type UpdateView =
  | { readonly kind: "none" | "upToDate" | "permissionBlocked" | "checkFailed" }
  | { readonly kind: "progress"; readonly phase: "checking" | "downloading" }
  | { readonly kind: "available" | "ready" | "failed"; readonly version: string }

export const toUpdateView = (phase: UpdatePhase): UpdateView => {
  if ("dismissed" in phase && phase.dismissed) return { kind: "none" }
  switch (phase._tag) {
    case "Idle":
      return { kind: "none" }
    case "Checking":
      return { kind: "progress", phase: "checking" }
    case "Downloading":
      return { kind: "progress", phase: "downloading" }
    case "Available":
      return { kind: "available", version: phase.version }
    case "Ready":
      return { kind: "ready", version: phase.version }
    case "Failed":
      return { kind: "failed", version: phase.version }
    case "UpToDate":
      return { kind: "upToDate" }
    case "CheckFailed":
      return { kind: "checkFailed" }
    case "PermissionBlocked":
      return { kind: "permissionBlocked" }
  }
}
