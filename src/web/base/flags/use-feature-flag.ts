import { createContext, useContext } from "react"
import { runtimeSetting } from "../runtime-configuration.ts"
import type { FeatureFlagKey } from "./feature-flags.ts"

export interface Flags {
  readonly variation: (key: FeatureFlagKey, fallback: unknown) => unknown
  /** Until the service has answered, or has refused the client key. */
  readonly isLoading: boolean
  /** The service hasn't answered for so long that screens should go on without it. */
  readonly isOverdue: boolean
}

/** Provided around signed-in screens. Public pages have none, and read every flag's default. */
export const FlagsContext = createContext<Flags | null>(null)

export const hasFlagClientKey = (): boolean => runtimeSetting("HARNESS_FF_CLIENT_SDK_KEY") !== ""

export const useFlagVariation = (key: FeatureFlagKey, fallback: unknown): unknown => {
  const flags = useContext(FlagsContext)
  return flags ? flags.variation(key, fallback) : fallback
}

export const useFeatureFlag = (key: FeatureFlagKey, fallback = false): boolean =>
  useFlagVariation(key, fallback) === true

export const useFlagText = <Fallback extends string | null | undefined>(
  key: FeatureFlagKey,
  fallback: Fallback,
): string | Fallback => {
  const value = useFlagVariation(key, fallback)
  return typeof value === "string" && value !== "" ? value : fallback
}

export const useFlagsLoading = (): boolean | undefined => useContext(FlagsContext)?.isLoading

/** For screens that must not flicker: they wait with their decision until this is true. */
export const useFlagsSettled = (): boolean => {
  const flags = useContext(FlagsContext)
  return !hasFlagClientKey() || !flags?.isLoading || flags.isOverdue
}
