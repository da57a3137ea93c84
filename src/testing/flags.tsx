import { type ReactNode, useMemo } from "react"
import type { FeatureFlagKey } from "#web/base/flags/feature-flags.ts"
import { FlagsContext, type Flags } from "#web/base/flags/use-feature-flag.ts"

interface Props {
  readonly values: Partial<Record<FeatureFlagKey, unknown>>
  readonly children: ReactNode
}

/** Flags that have loaded with these values. */
export const FixedFlags = ({ values, children }: Props) => {
  const flags = useMemo<Flags>(
    () => ({ variation: (key, fallback) => values[key] ?? fallback, isLoading: false, isOverdue: false }),
    [values],
  )
  return <FlagsContext value={flags}>{children}</FlagsContext>
}
