import { useEffect } from "react"
import { PILL_EXIT_DURATION_MS, TOAST_EXIT_DURATION_MS } from "#contract/overlay/overlay-measures.ts"
import type { PillAction } from "#contract/overlay/overlay.ts"
import { LiveAnnouncer } from "#design-system/status/live-announcer.tsx"
import type { Bridge } from "./bridge.ts"
import { installInputTransparency } from "./input-transparency.ts"
import { FloatingCallPill } from "./pill/floating-call-pill.tsx"
import { pillSpeech, primaryActionForPill, supportsPillResize } from "./pill/pill-rules.ts"
import { Presence, type SurfaceMotion } from "./presence.tsx"
import { toastSpeech } from "./toasts/toast-speech.ts"
import { renderToast } from "./toasts/render-toast.tsx"
import { useOverlayState } from "./use-overlay-state.ts"
import { useOverlayWindowWidth } from "./use-overlay-window-width.ts"

const TOAST_MOTION: SurfaceMotion = { offset: -16, durationMs: TOAST_EXIT_DURATION_MS }
const PILL_MOTION: SurfaceMotion = { offset: 8, durationMs: PILL_EXIT_DURATION_MS }

/** The page of both the toast window and the pill window. It only renders what the main process sends. */
export const OverlayApp = ({ bridge }: { readonly bridge: Bridge }) => {
  const { level, pill, speaker, toast } = useOverlayState(bridge)
  const width = useOverlayWindowWidth()

  const showsToast = toast !== null
  useEffect(() => {
    if (!showsToast) return
    return installInputTransparency({
      target: window,
      elementAt: (x, y) => document.elementFromPoint(x, y),
      setIgnore: (ignore) => bridge.setInputTransparency({ ignore }),
    })
  }, [bridge, showsToast])

  const send = (action: PillAction) => bridge.dispatch({ action, variant: null })
  const toastElement = toast && renderToast(toast, bridge)
  const pillElement = pill && (
    <FloatingCallPill
      key="pill"
      payload={pill}
      level={level}
      width={width}
      speaker={speaker}
      onExpand={() => send("expand")}
      onStop={() => send("stop")}
      onPrompt={send}
      onPrimaryAction={() => send(primaryActionForPill(pill))}
      onTogglePanel={() => send("toggle_panel")}
      onOpenTranscript={() => send("open_transcript")}
      onPillDrag={bridge.dragBy}
      onPillResize={supportsPillResize(navigator.userAgent) ? bridge.resizeBy : undefined}
    />
  )

  const surfaces = [
    toastElement && { element: toastElement, motion: TOAST_MOTION },
    pillElement && { element: pillElement, motion: PILL_MOTION },
  ]
  return (
    <>
      <Presence surfaces={surfaces.filter((surface) => surface !== null)} />
      {/* Neither takes the focus, so both are read out by themselves. */}
      <LiveAnnouncer text={toast ? toastSpeech(toast) : pill ? pillSpeech(pill) : ""} />
    </>
  )
}
