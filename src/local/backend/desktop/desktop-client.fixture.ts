import { Effect } from "effect"
import { onTestFinished, vi } from "vitest"
import type { ForceUpgradePayload } from "#contract/backend/force-upgrade.ts"
import { makeApiClient } from "#desktop/shell/backend/api-client.ts"
import { type BackendOptions, startBackend } from "../server.ts"
import { MARA } from "../world.ts"

/** Starts a backend for the current test, with a signed-in instance of the main process's API client. */
export const connectDesktop = async (options?: BackendOptions) => {
  const backend = await startBackend(options)
  onTestFinished(backend.stop)
  const onForceUpgrade = vi.fn<(details: ForceUpgradePayload) => void>()
  const clientOf = (userId: string) =>
    makeApiClient({
      baseUrl: backend.origin,
      appVersion: "1.9.0",
      recordingEnvironment: { osPlatform: "darwin", osVersion: "15.1", cpuArch: "arm64", recordingSdkVersion: "2.0.0" },
      hasSession: () => true,
      currentUserId: () => null, // The test sign-in's token names no user.
      getToken: () => backend.tokenOf(userId),
      refreshToken: () => Effect.succeed(null),
      onForceUpgrade,
      onWedged: () => Effect.void,
      onServerUnreachableChanged: () => {},
    })
  return { backend, world: backend.world, api: clientOf(MARA.id), clientOf, onForceUpgrade }
}
