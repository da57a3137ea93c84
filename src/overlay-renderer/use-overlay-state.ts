import { useEffect, useState } from "react"
import type { OverlayPillShowPayload, OverlayShowPayload } from "#contract/overlay/overlay.ts"
import type { Bridge } from "./bridge.ts"
import { applyOverlayTheme } from "./overlay-theme.ts"

/** What the main process wants this window to show. */
export const useOverlayState = (bridge: Bridge) => {
  const [toast, setToast] = useState<OverlayShowPayload | null>(null)
  const [pill, setPill] = useState<OverlayPillShowPayload | null>(null)
  const [level, setLevel] = useState(0)
  const [speaker, setSpeaker] = useState<string | null>(null)

  useEffect(() => {
    let pillRemoval: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = bridge.subscribe({
      onShow: (payload) => {
        setToast(payload)
        applyOverlayTheme(payload.theme)
      },
      onPillShow: (payload) => {
        clearTimeout(pillRemoval)
        setPill(payload)
        applyOverlayTheme(payload.theme)
      },
      onPillLevel: (payload) => setLevel(payload.level),
      onPillSpeaker: (payload) => setSpeaker(payload.speaker),
      onDismiss: () => {
        setToast(null)
        setLevel(0)
        setSpeaker(null)
        // Deferred to the next task, so that a pill that is shown again right after its dismissal doesn't flicker.
        clearTimeout(pillRemoval)
        pillRemoval = setTimeout(() => setPill(null), 0)
      },
    })
    return () => {
      unsubscribe()
      clearTimeout(pillRemoval)
    }
  }, [bridge])

  return { toast, pill, level, speaker }
}
