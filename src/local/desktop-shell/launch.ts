import { type ChildProcess, spawn } from "node:child_process"
import { fileURLToPath } from "node:url"
import type { DescribedDesktop, DesktopCommand } from "./controls.ts"
import type { LocalHosts } from "./setting.ts"

export interface LaunchOptions {
  /** The main program's built entry file. */
  readonly main: string
  readonly chromium: string
  /** Holds everything that the desktop keeps: user data, logs, the browser's profile. */
  readonly home: string
  readonly hosts?: LocalHosts
  /** The port of the page that shows the desktop; a free one when absent. */
  readonly port?: number
  /** Opens a second connection, for a browser driver. */
  readonly testDriver?: boolean
  readonly env?: Readonly<Record<string, string>>
  readonly args?: ReadonlyArray<string>
  readonly output?: "inherit" | "pipe"
}

export interface LaunchedDesktop {
  /** The page that shows the desktop. */
  readonly address: string
  readonly debuggingAddress: string | undefined
  readonly process: ChildProcess
  readonly exited: Promise<number | null>
  readonly perform: (...commands: ReadonlyArray<DesktopCommand>) => Promise<void>
  readonly describe: () => Promise<DescribedDesktop>
  readonly takePicture: () => Promise<Buffer>
}

/** Starts a main program in a process of its own, with this desktop around it. */
export const launchDesktop = async (options: LaunchOptions): Promise<LaunchedDesktop> => {
  const { args = [], chromium, env, home, hosts, main, output = "inherit", port, testDriver } = options
  const register = fileURLToPath(new URL("register.ts", import.meta.url))
  const child = spawn(
    process.execPath,
    ["--disable-warning=ExperimentalWarning", "--import", register, main, ...args],
    {
      stdio: ["ignore", output, output, "ipc"],
      env: {
        ...process.env,
        ...env,
        LOCAL_DESKTOP_CHROMIUM: chromium,
        LOCAL_DESKTOP_HOME: home,
        LOCAL_DESKTOP_PORT: String(port ?? 0),
        LOCAL_DESKTOP_TEST_DRIVER: testDriver ? "1" : "",
        LOCAL_DESKTOP_HOSTS: hosts ? JSON.stringify(hosts) : "",
      },
    },
  )
  const exited = new Promise<number | null>((resolve) => child.once("exit", resolve))
  const { address, debuggingAddress } = await Promise.race([
    new Promise<{ address: string; debuggingAddress?: string }>((resolve) =>
      child.once("message", resolve as () => void),
    ),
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
    debuggingAddress,
    process: child,
    exited,
    perform: async (...commands) => {
      await ask("commands", { method: "POST", body: JSON.stringify(commands) })
    },
    describe: async () => (await ask("state")).json() as Promise<DescribedDesktop>,
    takePicture: async () => Buffer.from(await (await ask("picture.png")).arrayBuffer()),
  }
}
