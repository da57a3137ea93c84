import { posix } from "node:path"
import type { UpdateMode } from "#contract/shell/update.ts"

export type UpdaterModeResolution =
  | { readonly _tag: "AutoStage" }
  | { readonly _tag: "Managed"; readonly reason: "denied" | "read-only" | "probe-failed" }

export const updaterModeOf = ({ _tag }: UpdaterModeResolution): UpdateMode =>
  _tag === "AutoStage" ? "auto-stage" : "managed-install"

const ACCESS_REFUSED = new Set(["EACCES", "EPERM"])

/**
 * On macOS, installing an update asks for an administrator's password if the user may not replace the app. That must
 * not happen unexpectedly when the app quits, so such an app only offers its updates.
 */
export const resolveUpdaterMode = (deps: {
  readonly executablePath: string
  readonly platform: string
  /** Throws the system's error when the folder can't be written. */
  readonly checkWriteAccess: (folder: string) => void
}): UpdaterModeResolution => {
  if (deps.platform !== "darwin") return { _tag: "AutoStage" }
  const bundleRoot = /^(.*\.app)\//s.exec(deps.executablePath)?.[1]
  if (bundleRoot === undefined) return { _tag: "Managed", reason: "probe-failed" }
  try {
    deps.checkWriteAccess(bundleRoot)
    deps.checkWriteAccess(posix.dirname(bundleRoot))
    return { _tag: "AutoStage" }
  } catch (error) {
    const { code = "" } = error as NodeJS.ErrnoException
    if (code === "EROFS") return { _tag: "Managed", reason: "read-only" }
    return { _tag: "Managed", reason: ACCESS_REFUSED.has(code) ? "denied" : "probe-failed" }
  }
}
