import { RegistryContext } from "@effect/atom-react"
import { use, useCallback, useEffect, useRef, useState } from "react"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DataSourcesGroup } from "#web/api/connectors/data-sources-group.ts"
import type { ProviderVerification, VerifyOutcome } from "#web/api/connectors/provider-status.ts"
import { reloadQuery } from "#web/api/hooks/read.ts"
import { runWrite, type WriteResult } from "#web/api/hooks/write.ts"
import { dataSourceStatusAtom } from "./data-source-status.ts"

/** The longest that "Checking…" shows for the verification, and again for the status read after it. */
export const DATA_SOURCE_VERIFY_WINDOW_MS = 5000

const reconcile = ApiClient.mutation(DataSourcesGroup, "reconcileDataSourceStatus")

/** Has the backend check every connection with its provider, once when the view mounts. */
export const useVerification = (enabled: boolean) => {
  const registry = use(RegistryContext)
  const [isOver, setIsOver] = useState(false)
  const [verified, setVerified] = useState<ReadonlyArray<ProviderVerification>>([])
  const [changed, setChanged] = useState<ReadonlyArray<string>>([])
  // Held across runs of the effect: one request has the backend call every connected provider.
  const request = useRef<Promise<WriteResult<Awaited<ReturnType<typeof reconcile>>>>>(null)

  useEffect(() => {
    if (!enabled) return
    let isMounted = true
    const startWindow = () => setTimeout(() => setIsOver(true), DATA_SOURCE_VERIFY_WINDOW_MS)
    let timer = startWindow()
    const verify = async () => {
      request.current ??= runWrite(registry, () => reconcile())
      const result = await request.current
      if (result.ok && isMounted) {
        setVerified(result.value.providers)
        setIsOver(false) // Also after a late answer: the statuses on hand are those from before it.
        clearTimeout(timer)
        timer = startWindow()
        await reloadQuery(registry, dataSourceStatusAtom)
      }
      clearTimeout(timer)
      if (isMounted) setIsOver(true)
    }
    void verify()
    return () => {
      isMounted = false
      clearTimeout(timer)
    }
  }, [enabled, registry])

  return {
    isVerifying: enabled && !isOver,
    outcomeOf: useCallback(
      (provider: string): VerifyOutcome | null =>
        changed.includes(provider)
          ? null
          : (verified.find((each) => each.provider === provider)?.verifyOutcome ?? null),
      [changed, verified],
    ),
    /** The provider's connection has changed, so the outcome is about the old one, also if it has yet to arrive. */
    dropOutcome: useCallback((provider: string) => setChanged((held) => [...held, provider]), []),
  }
}
