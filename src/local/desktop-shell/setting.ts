import { mkdirSync } from "node:fs"
import { join, resolve } from "node:path"
import type { ComputerUser, MacBundle, Platform } from "./privacy.ts"

/** What the launcher says to this process, each in one environment variable that begins with `LOCAL_DESKTOP_`. */
const read = (name: string): string | undefined => process.env[`LOCAL_DESKTOP_${name}`] || undefined

const folder = (path: string): string => {
  mkdirSync(path, { recursive: true })
  return path
}

const home = resolve(read("HOME") ?? ".local/desktop")

/** Hosts that exist only on this machine, and the two doors of the server that answers for them. */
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
  /** The port of the page that shows this desktop; 0 takes a free one. */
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
