import { useEffect } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"
import { tellDesktop } from "#web/desktop/bridge/bridge-hooks.ts"

export const reportVoiceModeActive = (active: boolean): void =>
  tellDesktop(getDesktopBridge(), IpcChannel.VoiceModeStateChanged, { active })

/** For a thread screen. Threads are always in text modality; the desktop app is told so when the screen goes away. */
export const useVoiceModality = (): void => useEffect(() => () => reportVoiceModeActive(false), [])
