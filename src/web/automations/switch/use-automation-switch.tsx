import { useLayoutEffect, useRef } from "react"
import { ToastAction } from "#design-system/toasts/toast.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { type SwitchRead, type SwitchResult, useEnabledSwitchWrite } from "./use-enabled-switch-write.ts"

interface Options extends SwitchRead {
  readonly name: string
  /** What the switch shows. */
  readonly isOn: boolean
  readonly isLocked?: boolean
  readonly send: (target: boolean) => Promise<SwitchResult>
}

/** An on/off switch of an automation, with the toast for a refusal. */
export const useAutomationSwitch = ({ name, isOn, isLocked = false, send, ...read }: Options) => {
  const { showToast } = useGlobalToast()
  // The toast outlives the render that showed it, and a retry from that render could create a second automation.
  const latestToggle = useRef<(target: boolean) => void>(null)

  const { answered, pending, start } = useEnabledSwitchWrite({
    ...read,
    refused: (target, reason) =>
      showToast({
        variant: "error",
        title: target ? `Couldn't turn on ${name}` : `Couldn't pause ${name}`,
        description: reason === "source_not_connected" ? "Connect your calendar to use this event" : undefined,
        action: (
          <ToastAction altText="Try the switch again" onClick={() => latestToggle.current?.(target)}>
            Try again
          </ToastAction>
        ),
      }),
  })

  const toggle = (target: boolean): void => {
    if (pending || isLocked || target === isOn) return
    start(target)
    void send(target).then((result) => answered(target, result))
  }
  useLayoutEffect(() => {
    latestToggle.current = toggle
  })
  return { pending, toggle }
}
