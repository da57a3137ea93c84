/*
 * Connects the page's update state to the updater behind the desktop bridge. Pushes from the
 * updater become events for dispatch, and a catch-up at the start asks for what was known earlier.
 * The returned install, managedInstall and retry functions send requests and write their busy and
 * refusal flags through patch. Closing ends the push subscriptions and leaves the state as it is.
 */
import { Effect, type Schema } from "effect"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import type { BareInvokeChannel } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import {
  UpdateAvailableGetResponse,
  UpdateInfo,
  UpdateInstallResponse,
  UpdateManagedInstallResponse,
  UpdatePermissionBlockedResponse,
  UpdateRetryInstallResponse,
} from "#contract/shell/update.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { DESKTOP_EVENTS } from "#web/base/analytics/desktop-events.ts"
import type { DesktopBridgeClient } from "#web/base/desktop-bridge-client.ts"
import { orvoDesktop } from "#web/base/desktop.ts"
import { isInProgress } from "./update-phase.ts"
import type { UpdateState } from "./update-state.ts"

export type ManagedInstallSource = "notice" | "forced_upgrade_screen"

/**
 * Pairs a channel with the event it causes. The const assertion keeps the tags literal, which
 * dispatch needs to accept them.
 */
const PLAIN_PUSHES = [
  [IpcChannel.UpdateChecking, "checking"],
  [IpcChannel.UpdateDownloading, "downloading"],
  [IpcChannel.UpdateUpToDate, "upToDate"],
  [IpcChannel.UpdateCheckFailed, "checkFailed"],
  [IpcChannel.UpdateCheckSettled, "checkSettled"],
] as const

const VERSION_PUSHES = [
  [IpcChannel.UpdateAvailable, "available"],
  [IpcChannel.UpdateReady, "ready"],
  [IpcChannel.UpdateInstallFailed, "installFailed"],
] as const

const appVersion = (): string => orvoDesktop()?.appVersion ?? "unknown"

/** Feeds the updater's pushes into the state, and sends the user's requests to the updater. */
export const connectToUpdater = (bridge: DesktopBridgeClient, { current, dispatch, patch }: UpdateState) => {
  // Holds the busy flags of running requests. It is updated before anything is awaited, so two
  // quick clicks can't both pass, while requests under different flags may overlap.
  const running = new Set<string>()

  /** Resolves to null when the request fails. */
  const ask = <A>(channel: BareInvokeChannel, answer: Schema.Decoder<A>, annotations = {}): Promise<A | null> =>
    Effect.runPromise(bridge.invoke(channel, {}, answer)).catch((error: unknown) => {
      console.warn(`${channel} invoke failed`, { ...annotations, error })
      return null
    })

  // Drops a call while one of the same kind is still running. A failed request makes ask give null
  // instead of rejecting, so the lines that clear the flag are still reached.
  const oneAtATime = async (busyFlag: "installing" | "managedInstalling" | "retrying", run: () => Promise<unknown>) => {
    if (running.has(busyFlag)) return
    running.add(busyFlag)
    patch({ [busyFlag]: true })
    await run()
    running.delete(busyFlag)
    patch({ [busyFlag]: false })
  }

  const markPermissionBlocked = (): void => {
    // The push and the catch-up answer can both report this, and the check keeps the analytics
    // event from being sent twice. It also holds after dismissal, as the tag stays.
    if (current().phase._tag === "PermissionBlocked") return
    dispatch({ _tag: "permissionBlocked" })
    getAnalytics().trackEvent(DESKTOP_EVENTS.AutoUpdatePermissionBlocked, { app_version: appVersion() })
  }

  /** What the updater found before this page listened. */
  const catchUp = (): void => {
    void ask(IpcChannel.UpdateAvailableGet, UpdateAvailableGetResponse).then((known) => {
      if (!known) return
      patch({ mode: known.mode })
      // A staged version is further along than an offered one, so it wins when both are set.
      if (known.stagedVersion !== null) dispatch({ _tag: "ready", version: known.stagedVersion })
      else if (known.version !== null) dispatch({ _tag: "available", version: known.version })
    })
    void ask(IpcChannel.UpdatePermissionBlocked, UpdatePermissionBlockedResponse).then((answer) => {
      if (answer?.blocked) markPermissionBlocked()
    })
  }

  const versionIn = (...tags: ReadonlyArray<"Available" | "Ready">): string => {
    // Gives "unknown" when the phase isn't one of the wanted ones: asking for Ready during
    // Available 2 doesn't report 2.
    const { phase } = current()
    return "version" in phase && tags.some((tag) => tag === phase._tag) ? phase.version : "unknown"
  }

  const install = async (): Promise<void> => {
    patch({ installBlocked: false })
    const answer = await ask(IpcChannel.UpdateInstall, UpdateInstallResponse, { pendingVersion: versionIn("Ready") })
    // A failed request gives null and ends here too, without a refusal text.
    if (answer?.status !== "recording-active") return
    patch({ installBlocked: true })
    getAnalytics().trackEvent(DESKTOP_EVENTS.RestartBlockedByRecording, { trigger: "update_install" })
  }

  const managedInstall = async (source: ManagedInstallSource): Promise<void> => {
    patch({ managedInstallBlocked: false })
    // Tracked before the request, so the click counts whatever the answer.
    getAnalytics().trackEvent(DESKTOP_EVENTS.AutoUpdateManagedInstallClicked, {
      app_version: appVersion(),
      offered_version: versionIn("Available", "Ready"),
      source,
    })
    const answer = await ask(IpcChannel.UpdateManagedInstall, UpdateManagedInstallResponse)
    if (answer?.status === "recording-active") patch({ managedInstallBlocked: true })
    // Read after the wait, because pushes may have changed the phase meanwhile.
    const { phase } = current()
    // An in-flight answer moves these phases to Downloading. Others, such as Ready or Failed,
    // already tell an outcome that the answer must not cover.
    const knowsNoMore = isInProgress(phase) || phase._tag === "Idle" || phase._tag === "Available"
    if (answer?.status === "in-flight" && knowsNoMore) dispatch({ _tag: "downloading" })
  }

  const subscriptions = [
    ...PLAIN_PUSHES.map(([channel, _tag]) => bridge.on(channel, EmptyPayload, () => dispatch({ _tag }))),
    ...VERSION_PUSHES.map(([channel, _tag]) =>
      bridge.on(channel, UpdateInfo, ({ version }) => dispatch({ _tag, version })),
    ),
    bridge.on(IpcChannel.UpdatePermissionBlockedChanged, EmptyPayload, markPermissionBlocked),
  ]
  // Runs after the subscriptions exist, so pushes sent while the answers are on their way are
  // heard.
  catchUp()

  return {
    install: () => oneAtATime("installing", install),
    managedInstall: (source: ManagedInstallSource) => oneAtATime("managedInstalling", () => managedInstall(source)),
    retry: () => oneAtATime("retrying", () => ask(IpcChannel.UpdateRetryInstall, UpdateRetryInstallResponse)),
    close: () => subscriptions.forEach((unsubscribe) => unsubscribe()),
  }
}
