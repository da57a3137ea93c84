import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { Effect, type Schema } from "effect"
import { Atom, type AtomRegistry } from "effect/reactivity"
import { use, useMemo, useState } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import type { BareInvokeChannel } from "#contract/bridge/channel-schemas.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { RecordingTransitionResult } from "#contract/capture/recording-control.ts"
import {
  manualStartBlockedContent,
  type ManualStartBlockedPermission,
  RETRY_BODY,
  type StartRefusal,
} from "#contract/capture/start-refusal.ts"
import { type GlobalToast, useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import {
  captureStartingAtom,
  type CaptureStartRequest,
  captureStartRequestAtom,
  makeManualStart,
  replaceStartRequest,
} from "./manual-start.ts"

type Transition = "pause" | "resume"

export const pauseResumeInFlightAtom = Atom.keepAlive(Atom.make<Transition | null>(null))

/** Resolves to null when the request fails. */
const ask = <A>(channel: BareInvokeChannel, answer: Schema.Decoder<A>, name: string = channel): Promise<A | null> => {
  const bridge = getDesktopBridge()
  return Effect.runPromise(bridge.invoke(channel, {}, answer)).catch((error: unknown) => {
    console.warn(`${name} IPC failed`, { available: String(bridge.isAvailable), error })
    return null
  })
}

/** Views see the stop through the capture state. */
const stopRecording = async (): Promise<void> => {
  await ask(IpcChannel.RecordingStop, EmptyPayload, "RecordingStop")
}

const CHANNELS = { pause: IpcChannel.RecordingPause, resume: IpcChannel.RecordingResume }

const transit = async (
  transition: Transition,
  registry: AtomRegistry.AtomRegistry,
  showToast: GlobalToast["showToast"],
): Promise<void> => {
  registry.set(pauseResumeInFlightAtom, transition)
  const result = await ask(CHANNELS[transition], RecordingTransitionResult)
  const isAsWished = result !== null && (result.ok || (transition === "pause" && result.reason === "already_paused"))
  if (!isAsWished) showToast({ variant: "error", title: `Couldn't ${transition}`, description: RETRY_BODY })
  registry.set(pauseResumeInFlightAtom, null)
}

const missingPermissionOf = (refusal: StartRefusal | null): ManualStartBlockedPermission =>
  refusal?.reason === "permission_missing" ? refusal.permission : null

const errorTextOf = (refusal: StartRefusal | null): string | null =>
  refusal === null || refusal.reason === "permission_missing"
    ? null
    : (manualStartBlockedContent(refusal.reason, refusal.permission, refusal)?.body ?? null)

/** The main process owns every recording; pages only send requests. A refusal belongs to the view that asked. */
export const useDesktopRecording = () => {
  const registry = use(RegistryContext)
  const { showToast } = useGlobalToast()
  const [permissionBlocked, setPermissionBlocked] = useState<ManualStartBlockedPermission>(null)
  const [startError, setStartError] = useState<string | null>(null)

  const actions = useMemo(
    () => ({
      startTranscribing: makeManualStart(registry, (refusal) => {
        setPermissionBlocked(missingPermissionOf(refusal))
        setStartError(errorTextOf(refusal))
      }),
      stopRecording,
      pauseRecording: () => transit("pause", registry, showToast),
      resumeRecording: () => transit("resume", registry, showToast),
      clearStartRequest: (request: CaptureStartRequest) => replaceStartRequest(registry, request, null),
      clearPermissionBlocked: () => setPermissionBlocked(null),
      clearStartError: () => setStartError(null),
    }),
    [registry, showToast],
  )

  return {
    ...actions,
    isStarting: useAtomValue(captureStartingAtom),
    pauseResumeInFlight: useAtomValue(pauseResumeInFlightAtom),
    startRequest: useAtomValue(captureStartRequestAtom),
    permissionBlocked,
    startError,
  }
}

export type DesktopRecording = ReturnType<typeof useDesktopRecording>
