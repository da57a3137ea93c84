import { Atom, type AtomRegistry } from "effect/reactivity"
import { hasNoUserAtom } from "#web/account/current-user.ts"
import { termsStatusAtom } from "#web/account/terms-status.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { isPanelPath, isPublicPath } from "../root/public-paths.ts"
import { ShellOnDemand } from "../root/shell-on-demand.tsx"

/** "/" is public, but passes a signed-in user on to Home. */
const leadsToShell = (path: string): boolean =>
  path === "/" || !(isPublicPath(path) || isPanelPath(path) || path === "/terms")

const firstReadsAtom = Atom.make((get) => {
  // Without a user these reads fail too, and whoever signs in next must not find those failures.
  if (get(hasNoUserAtom)) return
  if (!isDesktopApp()) get.mount(termsStatusAtom)
  // Imported on demand, or the login page would carry the threads' endpoints.
  const threads = import("#web/threads/thread-queries.ts").then(({ threadNavQuery }) => get.mount(threadNavQuery))
  logRejection(Promise.all([threads, ShellOnDemand.preload()]), "Loading the shell")
})

/** Starts what the shell waits for beside the read of the user. Left to the views, each would follow the one before. */
export const startFirstReads = (registry: AtomRegistry.AtomRegistry, path: string): void => {
  if (leadsToShell(path)) registry.mount(firstReadsAtom)
}
