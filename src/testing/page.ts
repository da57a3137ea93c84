import { onTestFinished, vi } from "vitest"
import type { BridgeMessages } from "#desktop/bridges/bridge-messages.ts"
import { makeMainBridge } from "#desktop/bridges/main-bridge-api.ts"
import type { RuntimeSetting } from "#web/base/runtime-configuration.ts"

/** Puts a value on the window until the running test ends. */
export const setOnWindow = (name: string, value: unknown): void => {
  const before = Object.getOwnPropertyDescriptor(window, name)
  Object.defineProperty(window, name, { value, configurable: true, writable: true })
  onTestFinished(() => {
    if (before) Object.defineProperty(window, name, before)
    else Reflect.deleteProperty(window, name)
  })
}

export const configurePage = (settings: Partial<Record<RuntimeSetting, string>>): void =>
  setOnWindow("_appEnv", settings)

/** Captures what is written to the console at this level, instead of printing it, until the running test ends. */
export const recordConsole = (level: "warn" | "error" | "info" | "log") => {
  const spy = vi.spyOn(console, level).mockImplementation(() => {})
  onTestFinished(() => spy.mockRestore())
  return spy.mock.calls
}

/** Makes the page one of the desktop app's. `answer` plays the main process; `push` sends a message on a channel. */
export const installDesktop = (answer: (channel: string, payload: unknown) => unknown = () => ({})) => {
  const sent: Array<readonly [channel: string, payload: unknown]> = []
  const listeners = new Set<{ readonly channel: string; readonly listener: (payload: unknown) => void }>()
  const invoke = async (channel: string, payload: unknown) => {
    sent.push([channel, payload])
    return answer(channel, payload)
  }
  const listen: BridgeMessages["listen"] = (channel, listener) => {
    const entry = { channel, listener }
    listeners.add(entry)
    return () => void listeners.delete(entry)
  }
  const page = { argv: [], appVersion: "1.2.3", shellVersion: "45.0.0" }
  setOnWindow("orvoDesktop", makeMainBridge({ invoke, listen }, page))
  return {
    sent,
    listenerCount: () => listeners.size,
    push: (channel: string, payload: unknown) => {
      for (const entry of [...listeners]) if (entry.channel === channel) entry.listener(payload)
    },
  }
}
