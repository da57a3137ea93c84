import { mkdirSync } from "node:fs"
import { join, resolve } from "node:path"
import type { ComputerUser, MacBundle, Platform } from "./privacy.ts"

/** Reads a setting that the launcher passes in an environment variable with the prefix `LOCAL_DESKTOP_`. */
const read = (name: string): string | undefined => process.env[`LOCAL_DESKTOP_${name}`] || undefined

const folder = (path: string): string => {
  mkdirSync(path, { recursive: true })
  return path
}

const home = resolve(read("HOME") ?? ".local/desktop")

/** Host names that exist only on this machine, with the HTTP and TLS addresses of the server behind them. */
export interface LocalHosts {
  readonly suffix: string
  readonly httpOrigin: string
  readonly tlsAddress: string
  readonly certificate: string
}

export const setting = {
  platform: (read("PLATFORM") ?? "linux") as Platform,
  macBundle: JSON.parse(read("MAC_BUNDLE") ?? "null") as MacBundle | null,
  users: JSON.parse(read("USERS") ?? "{}") as Readonly<Record<string, ComputerUser>>,
  user: read("USER"),
  chromium: read("CHROMIUM") ?? "chromium-headless-shell",
  /** The port of the page that shows the desktop. 0 chooses a free one. */
  port: Number(read("PORT") ?? 0),
  withTestDriver: read("TEST_DRIVER") === "1",
  isPackaged: read("PACKAGED") === "1",
  localHosts: JSON.parse(read("HOSTS") ?? "null") as LocalHosts | null,
  folders: {
    home: folder(home),
    userData: folder(join(home, "user-data")),
    logs: folder(join(home, "logs")),
    downloads: folder(join(home, "downloads")),
    resources: folder(join(home, "resources")),
    temp: folder(join(home, "temp")),
    browserProfile: join(home, "browser"),
  },
}
