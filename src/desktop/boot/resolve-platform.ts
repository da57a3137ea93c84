import { Effect } from "effect"
import type { Platform } from "#contract/capture/permissions.ts"

export const resolvePlatform = (platform: string): Effect.Effect<Platform> =>
  platform === "darwin" || platform === "win32" || platform === "linux"
    ? Effect.succeed(platform)
    : Effect.logWarning("Unrecognized host platform — permissions withheld").pipe(
        Effect.annotateLogs({ platform }),
        Effect.as("unknown"),
      )
