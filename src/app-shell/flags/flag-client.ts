import type { Flags } from "#web/base/flags/use-feature-flag.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"
import type { FeatureFlagTarget } from "./flag-target.ts"

interface FlagListener {
  /** Called after the first evaluation, and whenever a flag changes. */
  readonly onValues: (variation: Flags["variation"]) => void
  readonly onRefused: () => void
}

/** Follows the flags of one target until the returned function is called. */
export type OpenFlagClient = (clientKey: string, target: FeatureFlagTarget, listener: FlagListener) => () => void

export const openFlagClient: OpenFlagClient = (clientKey, target, { onValues, onRefused }) => {
  let isClosed = false
  let closeClient = () => {}
  const open = async () => {
    const { Event, initialize } = await import("@harnessio/ff-javascript-client-sdk")
    if (isClosed) return
    const baseUrl = runtimeSetting("HARNESS_FF_BASE_URL")
    const client = initialize(clientKey, target, baseUrl ? { baseUrl, eventUrl: baseUrl } : {})
    const announce = () => onValues((key, fallback) => client.variation(key, fallback))
    client.on(Event.READY, () => {
      announce()
      // Registered only now, because the client also emits an event for each flag of the first evaluation.
      client.on(Event.CHANGED, announce)
    })
    client.on(Event.ERROR_AUTH, onRefused)
    closeClient = client.close
  }
  // If the client's code can't be loaded, the default values stay.
  open().catch(() => isClosed || onRefused())
  return () => {
    isClosed = true
    closeClient()
  }
}
