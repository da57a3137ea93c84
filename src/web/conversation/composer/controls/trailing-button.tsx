import { type MouseEvent, type PointerEvent, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"

const FACES = {
  send: { label: "Send message", icon: "ph:arrow-up" },
  sending: { label: "Sending…", icon: "ph:circle-notch" },
  stop: { label: "Stop generating", icon: "ph:stop-fill" },
  finish: { label: "Finish dictation", icon: "ph:check" },
} as const

export interface TrailingAction {
  readonly kind: keyof typeof FACES
  readonly isEnabled: boolean
  readonly run: () => void
}

export const TrailingButton = ({ kind, isEnabled, run }: TrailingAction) => {
  // Stopping happens on the press. By its release this is the send button, and the click must not send the draft.
  const wasStoppedByPress = useRef(false)
  const onPointerDown = (event: PointerEvent) => {
    wasStoppedByPress.current = kind === "stop" && event.button === 0
    if (!wasStoppedByPress.current) return
    event.preventDefault()
    run()
  }
  const onClick = ({ detail }: MouseEvent) => {
    const isByKeyboard = detail === 0
    if (isByKeyboard || (kind !== "stop" && !wasStoppedByPress.current)) run()
  }

  return (
    <Button
      type="button"
      variant={kind === "stop" ? "outline" : isEnabled ? "default" : "ghost"}
      size="icon"
      aria-label={FACES[kind].label}
      disabled={!isEnabled}
      onPointerDown={onPointerDown}
      onClick={onClick}
      className="rounded-full focus-visible:ring-offset-card"
    >
      <Icon
        icon={FACES[kind].icon}
        width={kind === "stop" ? 14 : 16}
        className={kind === "sending" ? "animate-spin" : undefined}
      />
    </Button>
  )
}
