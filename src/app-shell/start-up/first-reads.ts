import { Atom, type AtomRegistry } from "effect/reactivity"
import { hasNoUserAtom } from "#web/account/current-user.ts"
import { termsStatusAtom } from "#web/account/terms-status.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { isPanelPath, isPublicPath } from "../root/public-paths.ts"
import { ShellOnDemand } from "../root/shell-on-demand.tsx"

/** "/" is public, but redirects a signed-in user to Home. */
const leadsToShell = (path: string): boolean =>
  path === "/" || !(isPublicPath(path) || isPanelPath(path) || path === "/terms")

const firstReadsAtom = Atom.make((get) => {
  // Without a user these requests fail too, and the next user to sign in must not get the cached failures.
  if (get(hasNoUserAtom)) return
  if (!isDesktopApp()) get.mount(termsStatusAtom)
  // Imported on demand, or the login page would carry the threads' endpoints.
  const threads = import("#web/threads/thread-queries.ts").then(({ threadNavQuery }) => get.mount(threadNavQuery))
  logRejection(Promise.all([threads, ShellOnDemand.preload()]), "Loading the shell")
})

/**
 * Starts the requests that the shell needs in parallel with the one for the user. Started by the views, they would run
 * one after another.
 */
export const startFirstReads = (registry: AtomRegistry.AtomRegistry, path: string): void => {
  if (leadsToShell(path)) registry.mount(firstReadsAtom)
}
