import { onTestFinished } from "vitest"
import { type BackendOptions, type LocalBackend, startBackend } from "#local/backend/server.ts"
import { MARA } from "#local/backend/world.ts"
import { signInWith } from "./auth-adapter.ts"
import { pointClientsAt } from "./scripted-server.ts"

interface Options extends BackendOptions {
  /** One of the backend's seeded people; Mara when absent. */
  readonly userId?: string
}

/**
 * Starts a local backend for the running test, and points every client of the page at it as a signed-in user. Give each
 * test a `RegistryProvider` of its own, so that no query result is left from another.
 */
export const connectToLocalBackend = async ({ userId = MARA.id, ...options }: Options = {}): Promise<LocalBackend> => {
  const backend = await startBackend(options)
  onTestFinished(backend.stop)
  pointClientsAt(backend.origin)
  signInWith(backend.tokenOf(userId))
  return backend
}
