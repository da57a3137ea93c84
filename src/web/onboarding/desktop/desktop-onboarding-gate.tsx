import { Effect } from "effect"
import { type ReactNode, useEffect, useRef } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import { useOnboardingGate } from "./use-onboarding-gate.ts"

/** The main process looks for calls only after it has heard this. */
export const notifyOnboardingCompleted = (): void => {
  Effect.runPromise(getDesktopBridge().invoke(IpcChannel.OnboardingCompleted, {}, EmptyPayload)).catch(
    (error: unknown) => console.warn("OnboardingCompleted IPC notify failed", { error }),
  )
}

export const useNotifyOnboardingCompleted = (condition: boolean, notify = notifyOnboardingCompleted): void => {
  const hasNotified = useRef(false)
  useEffect(() => {
    if (!condition || hasNotified.current) return
    hasNotified.current = true
    notify()
  }, [condition, notify])
}

interface Props {
  readonly onboardingCompletedAt: string | null
  readonly children?: ReactNode
}

/** Holds call detection back while onboarding is due. It has no screens to show, so its children always stay. */
export const DesktopOnboardingGate = ({ onboardingCompletedAt, children }: Props) => {
  const { isLoading, showOnboarding } = useOnboardingGate(onboardingCompletedAt)
  useNotifyOnboardingCompleted(!isLoading && !showOnboarding)
  return children
}
