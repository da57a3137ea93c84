import type { RuntimeRecoveredBy, RuntimeUptimeBucket } from "#contract/capture/capture-health.ts"

export const BREADCRUMBS_PER_WINDOW = 3
export const BREADCRUMB_WINDOW_MS = 600_000

interface Episode {
  readonly clean: boolean
  /** Empty when the sidecar exited without one. */
  readonly signal: string
  readonly uptimeMs: number
  readonly recoveredBy: RuntimeRecoveredBy
}

export interface RuntimeExitBreadcrumb {
  readonly clean: boolean
  readonly signal: string
  readonly uptime: RuntimeUptimeBucket
  readonly recoveredBy: RuntimeRecoveredBy
}

const MINUTE_MS = 60_000
const HOUR_MS = 60 * MINUTE_MS

const UPTIME_BOUNDS: ReadonlyArray<readonly [number, RuntimeUptimeBucket]> = [
  [MINUTE_MS, "under_1m"],
  [10 * MINUTE_MS, "1m_to_10m"],
  [HOUR_MS, "10m_to_1h"],
  [6 * HOUR_MS, "1h_to_6h"],
  [24 * HOUR_MS, "6h_to_24h"],
]

const uptimeBucket = (uptimeMs: number) => UPTIME_BOUNDS.find(([bound]) => uptimeMs < bound)?.[1] ?? "24h_plus"

/** The SDK may report any text; analytics gets a signal name, "none" or "other". */
const signalName = (signal: string): string => {
  if (signal === "") return "none"
  return /^SIG[A-Z0-9]+$/.test(signal) ? signal : "other"
}

/** Turns exits of the recording SDK's sidecar into analytics events, at a limited rate in case of a crash loop. */
export const makeRuntimeExitBreadcrumbs = (deps: {
  readonly onBreadcrumb: (breadcrumb: RuntimeExitBreadcrumb) => void
  readonly onSuppressed: (count: number) => void
  readonly monotonicNowMs?: () => number
}) => {
  const { monotonicNowMs = () => performance.now() } = deps
  let relayedAt: ReadonlyArray<number> = []
  let suppressed = 0
  return {
    record: ({ clean, recoveredBy, signal, uptimeMs }: Episode): void => {
      const now = monotonicNowMs()
      relayedAt = relayedAt.filter((time) => now - time < BREADCRUMB_WINDOW_MS)
      if (relayedAt.length >= BREADCRUMBS_PER_WINDOW) return deps.onSuppressed(++suppressed)
      relayedAt = [...relayedAt, now]
      deps.onBreadcrumb({ clean, signal: signalName(signal), uptime: uptimeBucket(uptimeMs), recoveredBy })
    },
  }
}
