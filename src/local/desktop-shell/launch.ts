import { type ChildProcess, spawn } from "node:child_process"
import type { DescribedDesktop, DesktopCommand } from "./controls.ts"
import type { Sender } from "./forged-messages.ts"
import type { ComputerUser, MacBundle, Platform } from "./privacy.ts"
import { RELAUNCH_EXIT_CODE } from "./relaunch-exit-code.ts"
import type { LocalHosts } from "./setting.ts"
import { decodeWire, encodeWire } from "./wire.ts"

export interface LaunchOptions {
  /** The built entry file of the main program. */
  readonly main: string
  readonly chromium: string
  /** The folder for all data of the desktop: user data, logs and the browser profile. */
  readonly home: string
  readonly hosts?: LocalHosts
  /** The operating system to simulate. Defaults to Linux, which has no permissions. */
  readonly platform?: Platform
  readonly macBundle?: MacBundle
  /** The users, by the subject of their access tokens. Each has their own permissions for the app. */
  readonly users?: Readonly<Record<string, ComputerUser>>
  /** The user whose permissions apply at the start. Defaults to the one who signed in last. */
  readonly user?: string
  /** The port of the page that shows the desktop. Defaults to a free one. */
  readonly port?: number
  /** Opens a second DevTools connection for a test driver. */
  readonly testDriver?: boolean
  /** Makes the app behave like an installed one, with the folder "resources" in `home` as its resources. */
  readonly packaged?: boolean
  readonly env?: Readonly<Record<string, string>>
  readonly args?: ReadonlyArray<string>
  /** What becomes of the app's output. "errors" shows its standard error only. */
  readonly output?: "inherit" | "pipe" | "errors"
}

/** A running desktop. If the app relaunches itself, `process` and `debuggingAddress` are updated. */
export interface LaunchedDesktop {
  /** The page that shows the desktop. */
  readonly address: string
  readonly debuggingAddress: string | undefined
  readonly home: string
  readonly process: ChildProcess
  /** Resolves with the exit code once the app has exited for good. A relaunch doesn't count. */
  readonly exited: Promise<number | null>
  /** Makes the app quit cleanly. On Windows, no signal can do that. */
  readonly quit: () => void
  readonly perform: (...commands: ReadonlyArray<DesktopCommand>) => Promise<void>
  /** Invokes an IPC channel without the bridge, on behalf of the given sender. Requires `testDriver`. */
  readonly invokeAs: (sender: Sender, channel: string, payload?: unknown) => Promise<unknown>
  readonly describe: () => Promise<DescribedDesktop>
  readonly takePicture: () => Promise<Buffer>
}

interface Addresses {
  readonly address: string
  readonly debuggingAddress?: string
}

const spawnMainProgram = (options: LaunchOptions): ChildProcess => {
  const { args = [], chromium, env, home, hosts, main, output = "inherit", packaged, port, testDriver } = options
  // A URL, because Node would parse the drive letter of a Windows path as a scheme.
  const register = new URL("register.ts", import.meta.url).href
  const flags = ["--disable-warning=ExperimentalWarning", "--import", register]
  // On Windows, Node sometimes crashes in `process.exit` while V8 works in background threads.
  if (process.platform === "win32") flags.push("--single-threaded")
  return spawn(process.execPath, [...flags, main, ...args], {
    stdio: ["ignore", ...(output === "errors" ? (["ignore", "inherit"] as const) : [output, output]), "ipc"],
    env: {
      ...process.env,
      ...env,
      LOCAL_DESKTOP_CHROMIUM: chromium,
      LOCAL_DESKTOP_HOME: home,
      LOCAL_DESKTOP_PLATFORM: options.platform ?? "",
      LOCAL_DESKTOP_MAC_BUNDLE: JSON.stringify(options.macBundle ?? null),
      LOCAL_DESKTOP_USERS: JSON.stringify(options.users ?? {}),
      LOCAL_DESKTOP_USER: options.user ?? "",
      LOCAL_DESKTOP_PORT: String(port ?? 0),
      LOCAL_DESKTOP_PACKAGED: packaged ? "1" : "",
      LOCAL_DESKTOP_TEST_DRIVER: testDriver ? "1" : "",
      LOCAL_DESKTOP_HOSTS: hosts ? JSON.stringify(hosts) : "",
    },
  })
}

/** Starts a main program in a separate process, in a simulated desktop. */
export const launchDesktop = async (options: LaunchOptions): Promise<LaunchedDesktop> => {
  const shown = Promise.withResolvers<Addresses>()
  let child = spawnMainProgram(options)
  let addresses: Addresses | undefined

  const followToEnd = async (): Promise<number | null> => {
    child.once("message", (message: Addresses) => shown.resolve((addresses = message)))
    const code = await new Promise<number | null>((resolve) => child.once("exit", resolve))
    if (code !== RELAUNCH_EXIT_CODE) return code
    // On the same port, so that open pages of the desktop reconnect.
    child = spawnMainProgram({ ...options, ...(addresses && { port: Number(new URL(addresses.address).port) }) })
    return followToEnd()
  }

  const exited = followToEnd()
  const { address } = await Promise.race([
    shown.promise,
    exited.then((code) => {
      throw new Error(`The desktop app ended while it started, with code ${code}.`)
    }),
  ])
  const ask = async (path: string, init?: RequestInit): Promise<Response> => {
    const response = await fetch(new URL(path, address), init)
    if (!response.ok) throw new Error(await response.text())
    return response
  }
  return {
    address,
    home: options.home,
    get debuggingAddress() {
      return addresses?.debuggingAddress
    },
    get process() {
      return child
    },
    exited,
    quit: () => void (child.connected && child.disconnect()),
    perform: async (...commands) => {
      await ask("commands", { method: "POST", body: JSON.stringify(commands) })
    },
    invokeAs: async (sender, channel, payload) => {
      const response = await ask("messages", { method: "POST", body: encodeWire({ channel, payload, sender }) })
      return decodeWire(await response.text())
    },
    describe: async () => (await ask("state")).json() as Promise<DescribedDesktop>,
    takePicture: async () => Buffer.from(await (await ask("picture.png")).arrayBuffer()),
  }
}
