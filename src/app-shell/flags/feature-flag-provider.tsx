import { type ReactNode, useEffect, useState } from "react"
import { useCurrentUser } from "#web/account/current-user.ts"
import { type Flags, FlagsContext } from "#web/base/flags/use-feature-flag.ts"
import { runtimeSetting } from "#web/base/runtime-configuration.ts"
import { type OpenFlagClient, openFlagClient } from "./flag-client.ts"
import { flagTargetOf } from "./flag-target.ts"

const FLAGS_WAIT_MS = 5000

const LOADING: Flags = { variation: (_key, fallback) => fallback, isLoading: true, isOverdue: false }

interface Props {
  readonly children: ReactNode
  readonly openClient?: OpenFlagClient
}

/**
 * Evaluates the flags for the signed-in user. The children render at once, with the default values until the first
 * evaluation.
 */
export const FeatureFlagProvider = ({ children, openClient = openFlagClient }: Props) => {
  const user = useCurrentUser()
  // Read field by field, because every refresh creates a new record of the same user.
  const { id, email, organizationId } = user ?? {}
  const [flags, setFlags] = useState(LOADING)

  useEffect(() => {
    const clientKey = runtimeSetting("HARNESS_FF_CLIENT_SDK_KEY")
    if (!clientKey || id === undefined || email === undefined || organizationId === undefined) return
    const wait = setTimeout(() => setFlags({ ...LOADING, isOverdue: true }), FLAGS_WAIT_MS)
    const settle = (variation: Flags["variation"]) => {
      clearTimeout(wait)
      setFlags({ variation, isLoading: false, isOverdue: false })
    }
    const close = openClient(clientKey, flagTargetOf({ id, email, organizationId }), {
      onValues: settle,
      onRefused: () => settle(LOADING.variation),
    })
    return () => {
      clearTimeout(wait)
      close()
      setFlags(LOADING)
    }
  }, [id, email, organizationId, openClient])

  return <FlagsContext value={user ? flags : null}>{children}</FlagsContext>
}
