import { readFileSync } from "node:fs"
import { join } from "node:path"
import type { LocalBackend } from "../src/local/backend/server.ts"
import type { LaunchOptions } from "../src/local/desktop-shell/launch.ts"
import type { Platform } from "../src/local/desktop-shell/privacy.ts"
import { ROOT } from "./builds.ts"
import { ExplainedFailure } from "./explained-failure.ts"
import { packaging } from "./packaging.ts"

const PLATFORMS = new Map<string, Platform>([
  ["macos", "darwin"],
  ["windows", "win32"],
  ["linux", "linux"],
])

const simulatedPlatform = (): Platform => {
  const name = process.env["ORVO_PLATFORM"] || "macos"
  const platform = PLATFORMS.get(name.toLowerCase())
  if (!platform)
    throw new ExplainedFailure(`ORVO_PLATFORM is "${name}"; it can be ${[...PLATFORMS.keys()].join(", ")}.`)
  return platform
}

const entitlementsIn = (file: string): ReadonlyArray<string> =>
  Array.from(readFileSync(join(ROOT, file), "utf8").matchAll(/<key>(.+?)<\/key>\s*<true\/>/g), ([, key]) => key!)

/** The computer that the local desktop simulates. Users who have finished onboarding have granted all permissions. */
export const simulatedComputer = ({ world }: LocalBackend) => {
  const { entitlements, entitlementsInherit, extendInfo } = packaging.mac
  const inherited = entitlementsIn(entitlementsInherit)
  return {
    platform: simulatedPlatform(),
    macBundle: {
      entitlements: entitlementsIn(entitlements).filter((key) => inherited.includes(key)),
      microphoneUsage: extendInfo.NSMicrophoneUsageDescription,
    },
    users: Object.fromEntries(
      Array.from(world.people.byId.values(), ({ email, id, name, onboardingCompletedAt }) => [
        id,
        { name, email, hasGrantedAll: onboardingCompletedAt !== null },
      ]),
    ),
  } satisfies Partial<LaunchOptions>
}
