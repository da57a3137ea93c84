import { cpSync } from "node:fs"
import { join } from "node:path"
import { LOCAL_HOST_SUFFIX } from "../src/local/backend/hosts.ts"
import type { LocalBackend } from "../src/local/backend/server.ts"
import { type LaunchedDesktop, launchDesktop, type LaunchOptions } from "../src/local/desktop-shell/launch.ts"
import { ROOT } from "./builds.ts"
import { packaging } from "./packaging.ts"

/** What the local stand-ins remember from one `npm start` to the next. */
const STATE = join(ROOT, ".local")
export const SIGNING_KEY_FILE = join(STATE, "backend/signing-key.pem")

type OrvoOptions = Omit<LaunchOptions, "home" | "hosts" | "main"> & Partial<LaunchOptions>

/** Does for an app that is launched as `packaged` what its installer does. */
export const installResources = (home: string): void => {
  for (const { from, to } of packaging.extraResources) {
    cpSync(join(ROOT, from), join(home, "resources", to), { recursive: true })
  }
}

/** Starts the built desktop app on the local desktop shell, with its own host names leading to the local backend. */
export const launchOrvo = (backend: LocalBackend, options: OrvoOptions): Promise<LaunchedDesktop> =>
  launchDesktop({
    main: join(ROOT, "build/main/main.js"),
    home: join(STATE, "desktop"),
    hosts: {
      suffix: LOCAL_HOST_SUFFIX,
      httpOrigin: backend.origin,
      tlsAddress: backend.tlsAddress,
      certificate: backend.fingerprint,
    },
    ...options,
  })
