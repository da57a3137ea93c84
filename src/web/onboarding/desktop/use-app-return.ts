import { useEffect, useEffectEvent } from "react"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useBridgePush, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"

/** The user comes back: from the system's settings, from a call, or to a window that they had closed. */
export const useAppReturn = (listener: () => void): void => {
  const onReturn = useEffectEvent(listener)
  useBridgePush(useDesktopBridge(), IpcChannel.AppFocused, EmptyPayload, listener)
  useEffect(() => {
    const onFocus = () => onReturn()
    const onVisibilityChange = () => {
      if (document.visibilityState === "visible") onReturn()
    }
    window.addEventListener("focus", onFocus)
    document.addEventListener("visibilitychange", onVisibilityChange)
    return () => {
      window.removeEventListener("focus", onFocus)
      document.removeEventListener("visibilitychange", onVisibilityChange)
    }
  }, [])
}
