import { useNavigate } from "@tanstack/react-router"
import { Effect } from "effect"
import { type ReactNode, useEffect, useRef } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { OnboardingSpinner } from "../takeover/onboarding-spinner.tsx"
import { useOnboardingGate } from "./use-onboarding-gate.ts"

const WAITING = (
  <div className="flex h-dvh">
    <OnboardingSpinner />
  </div>
)

const DesktopOnboarding = componentOnDemand(
  async () => (await import("./desktop-onboarding.tsx")).DesktopOnboarding,
  WAITING,
)

/** The main process starts call detection only after this message. */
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

export interface OnboardingGateProps {
  readonly onboardingCompletedAt: string | null
  /** Refreshes the user record, which now has a completion time. */
  readonly onOnboardingComplete?: (() => void) | undefined
  readonly children?: ReactNode
}

/** Shows the onboarding instead of the app while it is due, and holds back call detection until it is done. */
export const DesktopOnboardingGate = ({
  children,
  onboardingCompletedAt,
  onOnboardingComplete,
}: OnboardingGateProps) => {
  const { dismiss, isAwaited, isLoading, permissionsOnly, showOnboarding } = useOnboardingGate(onboardingCompletedAt)
  useNotifyOnboardingCompleted(!isLoading && !showOnboarding)

  const navigate = useNavigate()
  const isOpen = useRef(false)
  // After each render, because the gate may reopen for a missing permission in the very render that closes it.
  useEffect(() => {
    isOpen.current = showOnboarding
    return () => void (isOpen.current = false)
  })

  const complete = (threadId: string | null) => {
    if (!isOpen.current) return
    isOpen.current = false
    dismiss()
    onOnboardingComplete?.()
    logRejection(
      threadId === null ? navigate({ to: "/home" }) : navigate({ to: "/threads/$threadId", params: { threadId } }),
    )
  }

  if (isAwaited) return WAITING
  if (!showOnboarding) return children
  return (
    <DesktopOnboarding
      key={permissionsOnly ? "permissions" : "all steps"}
      initialStep="permissions"
      permissionsOnly={permissionsOnly}
      onComplete={complete}
    />
  )
}

/** In a browser there is nothing to set up on the computer. */
export const OnboardingGate = (props: OnboardingGateProps) =>
  isDesktopApp() ? <DesktopOnboardingGate {...props} /> : props.children
