import { Effect, Result } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import type { ThreadId } from "#contract/common/identifiers.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import {
  isStartedOutsideApp,
  MANUAL_START_APP_TIMEOUT_MS,
  type ManualStartContext,
} from "#contract/capture/manual-start.ts"
import {
  CaptureStartResult,
  inAppShowsCallCardRefusal,
  type ManualStartBlockedReason,
  type StartRefusal,
} from "#contract/capture/start-refusal.ts"
import { type EventProperties, getAnalytics } from "#web/base/analytics/analytics.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import {
  manualStartLogSurface,
  manualStartPlacement,
  manualStartSurface,
  startContextThreadId,
  toStartContextPayload,
} from "./start-context.ts"

export interface CaptureStartRequest {
  readonly threadId: ThreadId | null
  readonly requestedAt: number
}

export interface StartCallbacks {
  /** The call hasn't begun; the main process starts when it does. */
  readonly onArmed?: () => void
  readonly onBlocked?: (reason: ManualStartBlockedReason) => void
  readonly onAlreadyRecording?: () => void
  readonly onStarted?: () => void
  readonly onSettled?: () => void
}

export type StartTranscribing = (context: ManualStartContext, callbacks?: StartCallbacks) => unknown

/** A start request is in flight. Each page sends one at a time. */
export const captureStartingAtom = Atom.keepAlive(Atom.make(false))

/** Outlives the answer, so that a view can show a start as under way until the capture is bound to its thread. */
export const captureStartRequestAtom = Atom.keepAlive(Atom.make<CaptureStartRequest | null>(null))

/** Leaves the atom alone when somebody has cleared or replaced the request meanwhile. */
export const replaceStartRequest = (
  registry: AtomRegistry.AtomRegistry,
  request: CaptureStartRequest,
  replacement: CaptureStartRequest | null,
): void => registry.update(captureStartRequestAtom, (held) => (held === request ? replacement : held))

const askToStart = (context: ManualStartContext) =>
  getDesktopBridge()
    .invoke(IpcChannel.CaptureStart, { startContext: toStartContextPayload(context) }, CaptureStartResult)
    .pipe(Effect.timeout(MANUAL_START_APP_TIMEOUT_MS), Effect.result, Effect.runPromise)

/** The main process tracks starts from the tray and from call cards itself. */
const track = (context: ManualStartContext, name: string, properties: EventProperties): void => {
  const surface = manualStartSurface(context)
  if (surface !== "tray") getAnalytics().trackEvent(name, { ...properties, surface })
}

type ShowRefusal = (refusal: StartRefusal | null) => void

const reportRefusal = (
  context: ManualStartContext,
  refusal: StartRefusal,
  callbacks: StartCallbacks,
  showRefusal: ShowRefusal,
): void => {
  const { reason, permission } = refusal
  track(context, "desktop.manual.start.blocked", { reason })
  callbacks.onBlocked?.(reason)
  if (isStartedOutsideApp(context) && !inAppShowsCallCardRefusal(reason, permission)) return
  if (reason === "already_recording") callbacks.onAlreadyRecording?.()
  showRefusal(refusal)
}

/** `showRefusal` sets the refusal that the calling view shows; null clears it. */
export const makeManualStart =
  (registry: AtomRegistry.AtomRegistry, showRefusal: ShowRefusal) =>
  async (context: ManualStartContext, callbacks: StartCallbacks = {}): Promise<void> => {
    if (registry.get(captureStartingAtom)) return callbacks.onAlreadyRecording?.()
    registry.set(captureStartingAtom, true)
    const earlierRequest = registry.get(captureStartRequestAtom)
    const request = { threadId: startContextThreadId(context), requestedAt: Date.now() }
    registry.set(captureStartRequestAtom, request)
    showRefusal(null)

    try {
      const answer = await askToStart(context)
      if (Result.isFailure(answer)) {
        replaceStartRequest(registry, request, earlierRequest)
        const annotations = { surface: manualStartLogSurface(context), error: answer.failure }
        if (isDesktopApp()) console.warn("manual start IPC failed", annotations)
      } else if (answer.success.outcome === "blocked") {
        replaceStartRequest(registry, request, earlierRequest)
        reportRefusal(context, answer.success, callbacks, showRefusal)
      } else if (answer.success.outcome === "armed") {
        callbacks.onArmed?.()
      } else {
        track(context, "desktop.manual.start.invoked", { placement: manualStartPlacement(context) })
        callbacks.onStarted?.()
      }
    } finally {
      registry.set(captureStartingAtom, false)
      callbacks.onSettled?.()
    }
  }
