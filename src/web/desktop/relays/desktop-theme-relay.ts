import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useTheme } from "#web/base/theme.tsx"
import { useDesktopBridge, useTellOnChange } from "../bridge/bridge-hooks.ts"

/** The overlay windows and the window frames follow the web app's theme. */
export const DesktopThemeRelay = () => {
  const { theme: choice, resolvedTheme: theme } = useTheme()
  useTellOnChange(useDesktopBridge(), IpcChannel.DesktopThemeChanged, { theme, choice })
  return null
}
