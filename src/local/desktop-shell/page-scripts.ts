import { decodeWire, encodeWire } from "./wire.ts"

/**
 * Scripts that are injected into a page before its own: the bridge script runs in an isolated world, and the objects
 * that it exposes are added to the page's main world. These functions are sent as source text, so they can use only
 * their arguments.
 */
export const BRIDGE_WORLD = "shell-bridge"
export const BRIDGE_BINDING = "__shellSend"
export const BRIDGE_RECEIVER = "__shellReceive"

export type PageMessage =
  | { readonly kind: "invoke"; readonly id: number; readonly channel: string; readonly args: Array<unknown> }
  | { readonly kind: "send"; readonly channel: string; readonly args: Array<unknown> }
  | { readonly kind: "request-media"; readonly id: number; readonly mediaTypes: Array<"audio" | "video"> }
  | { readonly kind: "check-permission"; readonly id: number; readonly permission: string }
  | { readonly kind: "pointer-down" }
  | { readonly kind: "title"; readonly title: string }

export type ShellMessage =
  | { readonly kind: "answer"; readonly id: number; readonly value?: unknown; readonly error?: string }
  | { readonly kind: "push"; readonly channel: string; readonly args: Array<unknown> }

/** The permission requests that the page's main world can send to the shell. */
interface PermissionGate {
  readonly requestMedia: (mediaTypes: Array<"audio" | "video">) => Promise<unknown>
  readonly check: (permission: string) => Promise<unknown>
}

type Callable = (...args: Array<unknown>) => unknown
type Passed =
  | { readonly type: "expose"; readonly name: string; readonly value: unknown }
  | { readonly type: "call"; readonly id: number; readonly target: number; readonly args: unknown }
  | {
      readonly type: "return"
      readonly id: number
      readonly later?: true
      readonly value?: unknown
      readonly error?: string
    }

/** Connects the two worlds of a page by events. The browser clones their data, so functions are passed as ids. */
const linkWorlds = (outgoing: string, incoming: string, onExpose: (name: string, value: unknown) => void) => {
  const functions = new Map<number, Callable>()
  const returns = new Map<number, (message: Extract<Passed, { type: "return" }>) => void>()
  let lastId = 0
  const post = (detail: Passed) => window.dispatchEvent(new CustomEvent(outgoing, { detail }))
  const mapMembers = (value: object, change: (member: unknown) => unknown) =>
    Object.fromEntries(Object.entries(value).map(([key, member]) => [key, change(member)]))
  const isRecord = (value: unknown): value is Record<string, unknown> =>
    typeof value === "object" && value !== null && Object.getPrototypeOf(value) === Object.prototype

  const wrap = (value: unknown): unknown => {
    if (typeof value === "function") {
      functions.set(++lastId, value as Callable)
      return { $function: lastId }
    }
    if (Array.isArray(value)) return value.map(wrap)
    return isRecord(value) ? mapMembers(value, wrap) : value
  }
  const unwrap = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(unwrap)
    if (!isRecord(value)) return value
    const target = value["$function"]
    if (typeof target === "number") return (...args: Array<unknown>) => call(target, args)
    return Object.freeze(mapMembers(value, unwrap))
  }
  const call = (target: number, args: Array<unknown>): unknown => {
    const id = ++lastId
    let answer: Extract<Passed, { type: "return" }> | undefined
    returns.set(id, (message) => (answer = message))
    post({ type: "call", id, target, args: wrap(args) }) // Synchronous: the other world has answered when this returns.
    if (answer?.later) {
      return new Promise((resolve, reject) =>
        returns.set(id, (message) => {
          returns.delete(id)
          if (message.error === undefined) resolve(unwrap(message.value))
          else reject(new Error(message.error))
        }),
      )
    }
    returns.delete(id)
    if (answer?.error !== undefined) throw new Error(answer.error)
    return unwrap(answer?.value)
  }

  window.addEventListener(incoming, (event) => {
    const message = (event as CustomEvent<Passed>).detail
    if (message.type === "expose") return onExpose(message.name, unwrap(message.value))
    if (message.type === "return") return returns.get(message.id)?.(message)
    const { id } = message
    const fail = (error: unknown) =>
      post({ type: "return", id, error: error instanceof Error ? error.message : String(error) })
    try {
      const value = functions.get(message.target)?.(...(unwrap(message.args) as Array<unknown>))
      if (!(value instanceof Promise)) return post({ type: "return", id, value: wrap(value) })
      post({ type: "return", id, later: true })
      value.then((result) => post({ type: "return", id, value: wrap(result) }), fail)
    } catch (error) {
      fail(error)
    }
    return undefined
  })
  return { expose: (name: string, value: unknown) => post({ type: "expose", name, value: wrap(value) }) }
}

/** Runs in the page's main world. */
const preparePage = (link: typeof linkWorlds) => {
  if (window !== window.top) return
  const [, host, scheme] = /^(.+)\.([^.]+)\.scheme\.test$/.exec(location.hostname) ?? []
  if (scheme) Object.defineProperty(window, "origin", { value: `${scheme}://${host}` })

  link("shell-to-bridge", "shell-to-page", (name, value) => {
    if (name !== "") return Object.defineProperty(window, name, { value, enumerable: true })
    const gate = value as PermissionGate
    navigator.permissions.query = async ({ name: asked }) => {
      const isGranted = await gate.check(asked === "microphone" || asked === "camera" ? "media" : asked)
      const status = { name: asked, state: isGranted ? "granted" : "denied", onchange: null } as const
      return Object.assign(new EventTarget(), status)
    }
    const devices = navigator.mediaDevices as MediaDevices | undefined
    if (!devices) return undefined
    const open = devices.getUserMedia.bind(devices)
    devices.getUserMedia = async (constraints) => {
      const mediaTypes = (["audio", "video"] as const).filter((type) => constraints?.[type])
      if (await gate.requestMedia(mediaTypes)) return open(constraints)
      throw new DOMException("Permission denied", "NotAllowedError")
    }
    return undefined
  })
}

interface BridgeSetting {
  readonly argv: ReadonlyArray<string>
  readonly platform: string
  readonly versions: Readonly<Record<string, string>>
}

/** Runs in the isolated world. Provides the parts of the module "electron" that a sandboxed preload script can use. */
const runBridge = (
  link: typeof linkWorlds,
  send: (message: PageMessage) => void,
  receive: (listener: (message: ShellMessage) => void) => void,
  setting: BridgeSetting,
  script: ((require: unknown, module: unknown, exports: unknown, process: unknown) => void) | null,
) => {
  if (window !== window.top) return
  const { expose } = link("shell-to-page", "shell-to-bridge", () => {})
  const waiting = new Map<number, (answer: Extract<ShellMessage, { kind: "answer" }>) => void>()
  const listeners = new Map<string, Array<Callable>>()
  let lastId = 0
  const request = (makeMessage: (id: number) => PageMessage) =>
    new Promise<unknown>((resolve, reject) => {
      const id = ++lastId
      waiting.set(id, (answer) =>
        answer.error === undefined ? resolve(answer.value) : reject(new Error(answer.error)),
      )
      send(makeMessage(id))
    })
  receive((message) => {
    if (message.kind === "push") {
      const event = { sender: null, ports: [] }
      for (const listener of listeners.get(message.channel) ?? []) listener(event, ...message.args)
      return
    }
    waiting.get(message.id)?.(message)
    waiting.delete(message.id)
  })
  expose("", {
    requestMedia: (mediaTypes) => request((id) => ({ kind: "request-media", id, mediaTypes })),
    check: (permission) => request((id) => ({ kind: "check-permission", id, permission })),
  } satisfies PermissionGate)
  let title = ""
  const tellTitle = () => {
    if (document.title !== title) send({ kind: "title", title: (title = document.title) })
  }
  window.addEventListener("DOMContentLoaded", () => {
    tellTitle()
    new MutationObserver(tellTitle).observe(document.head, { childList: true, subtree: true, characterData: true })
  })
  window.addEventListener("pointerdown", () => send({ kind: "pointer-down" }), { capture: true })

  const electron = {
    contextBridge: { exposeInMainWorld: expose },
    ipcRenderer: {
      invoke: (channel: string, ...args: Array<unknown>) => request((id) => ({ kind: "invoke", id, channel, args })),
      send: (channel: string, ...args: Array<unknown>) => send({ kind: "send", channel, args }),
      on: (channel: string, listener: Callable) =>
        void listeners.set(channel, [...(listeners.get(channel) ?? []), listener]),
      removeListener: (channel: string, listener: Callable) => {
        const left = [...(listeners.get(channel) ?? [])]
        const place = left.indexOf(listener)
        if (place >= 0) left.splice(place, 1)
        listeners.set(channel, left)
      },
    },
  }
  const require = (name: string) => {
    if (name === "electron") return electron
    throw new Error(`module not found: ${name}`)
  }
  const module = { exports: {} }
  script?.(require, module, module.exports, { ...setting, type: "renderer", sandboxed: true })
}

export const pageScript = (): string => `(${preparePage})(${linkWorlds})`

export const bridgeScript = (setting: BridgeSetting, source: string | undefined): string => `(() => {
  const encodeWire = ${encodeWire}, decodeWire = ${decodeWire}
  const deliver = globalThis[${JSON.stringify(BRIDGE_BINDING)}]
  const send = (message) => deliver(encodeWire(message))
  const receive = (listener) => { globalThis[${JSON.stringify(BRIDGE_RECEIVER)}] = (text) => listener(decodeWire(text)) }
  ;(${runBridge})(${linkWorlds}, send, receive, ${JSON.stringify(setting)}, ${
    source === undefined ? "null" : `(require, module, exports, process) => {\n${source}\n}`
  })
})()`
