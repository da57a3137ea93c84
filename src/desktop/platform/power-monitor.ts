import { powerMonitor } from "electron"
import type { Unsubscribe } from "../common/listener-registry.ts"

/** May only be called once Electron is ready. */
export const subscribePowerEvent = (event: "resume" | "suspend", listener: () => void): Unsubscribe => {
  const forward = () => listener()
  powerMonitor.on(event as "resume", forward)
  return () => void powerMonitor.removeListener(event as "resume", forward)
}
