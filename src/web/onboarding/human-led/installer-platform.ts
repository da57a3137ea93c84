import { useEffect, useState } from "react"
import { isNonProductionEnvironment, runtimeSetting } from "#web/base/runtime-configuration.ts"

export type InstallerPlatform = "mac" | "windows" | "other"

const DEFAULT_DOWNLOAD_ORIGIN = "https://download.orvo.example"
const ARCHITECTURE_WAIT_MS = 300

export const installerDownloadUrl = (os: InstallerPlatform): string => {
  const origin = runtimeSetting(isNonProductionEnvironment() ? "DEVELOPMENT_DOWNLOAD_ORIGIN" : "DOWNLOAD_ORIGIN")
  return `${origin || DEFAULT_DOWNLOAD_ORIGIN}/download/${os === "mac" ? "mac" : "win"}`
}

interface Machine {
  readonly userAgent: string
  readonly maxTouchPoints: number
  readonly architecture?: string | undefined
}

/** A tablet may call itself a Mac, and the app doesn't run on Intel Macs. */
export const installerPlatform = ({ architecture = "", maxTouchPoints, userAgent }: Machine): InstallerPlatform => {
  if (/iphone|ipad|ipod|android/i.test(userAgent)) return "other"
  if (/windows/i.test(userAgent)) return "windows"
  const isMac = /macintosh|mac os x/i.test(userAgent) && maxTouchPoints <= 1 && !architecture.startsWith("x86")
  return isMac ? "mac" : "other"
}

interface ClientHints {
  readonly getHighEntropyValues?: (hints: ReadonlyArray<string>) => Promise<{ readonly architecture?: string }>
}

const readArchitecture = async (): Promise<string | undefined> => {
  const hints = (navigator as { readonly userAgentData?: ClientHints }).userAgentData
  const tooLate = new Promise<undefined>((resolve) => setTimeout(resolve, ARCHITECTURE_WAIT_MS))
  // An unknown architecture counts as a current one.
  const asked = hints?.getHighEntropyValues?.(["architecture"]).catch(() => undefined)
  return (await Promise.race([asked, tooLate]))?.architecture
}

const detectPlatform = async (): Promise<InstallerPlatform> => {
  const { maxTouchPoints, userAgent } = navigator
  const platform = installerPlatform({ maxTouchPoints, userAgent })
  return platform === "mac"
    ? installerPlatform({ maxTouchPoints, userAgent, architecture: await readArchitecture() })
    : platform
}

/** Null for the moment that it takes to find out. */
export const useInstallerPlatform = (): InstallerPlatform | null => {
  const [platform, setPlatform] = useState<InstallerPlatform | null>(null)
  useEffect(() => void detectPlatform().then(setPlatform), [])
  return platform
}
