import { runtimeSetting } from "#web/base/runtime-configuration.ts"

type Command = readonly [name: string, argument?: unknown]

declare global {
  interface Window {
    /** The messenger's script replaces this function with its own and processes the commands queued in `q`. */
    Intercom?: ((...command: Command) => void) & { q?: Array<Command> }
  }
}

/** Returns whether the messenger accepted the command. An error in it must not reach the app. */
const send = (...command: Command): boolean => {
  try {
    window.Intercom?.(...command)
    return window.Intercom !== undefined
  } catch {
    return false
  }
}

const loadScript = (appId: string): void => {
  if (window.Intercom) return
  const queue: Array<Command> = []
  window.Intercom = Object.assign((...command: Command) => void queue.push(command), { q: queue })
  const origin = runtimeSetting("INTERCOM_SCRIPT_ORIGIN") || "https://widget.intercom.io"
  const src = `${origin}/widget/${encodeURIComponent(appId)}`
  // Such as in a browser that blocks messengers.
  const onerror = () => delete window.Intercom
  document.head.append(Object.assign(document.createElement("script"), { async: true, onerror, src }))
}

export const bootMessenger = (settings: Readonly<Record<string, unknown>> & { readonly app_id: string }): void => {
  loadScript(settings.app_id)
  send("boot", settings)
}

export const shutDownMessenger = (): void => void send("shutdown")

export const showMessengerSpace = (space: "home"): boolean => send("showSpace", space)
