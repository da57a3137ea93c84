import { useEffect, useEffectEvent, useState } from "react"
import { ConnectorProvider } from "#web/api/connectors/connector-provider.ts"
import { claimDataSourceCompletion } from "#web/connectors/data-sources/completion-marks.ts"
import type { DataSourceStatus } from "#web/connectors/data-sources/data-source-status.ts"
import { savedDraft } from "./offer-storage.ts"
import type { ComposerDraft } from "./use-connect-offer.ts"

export const CONNECT_OFFER_SAVED_TEXT_TTL_MS = 900_000

/** Keeps the composer's text across a connector's sign-in, which may take this tab away and bring it back. */
export const useSavedDrafts = (
  textScope: string,
  { focus, locked, setText, text }: ComposerDraft,
  statusOf: (provider: string) => DataSourceStatus,
) => {
  /** The saved texts that this composer has shown, by provider. */
  const [own] = useState(() => new Map<string, { readonly scope: string; readonly draft: string }>())

  const drop = (provider: string, scope = own.get(provider)?.scope ?? textScope) => {
    savedDraft(scope, provider).write(null)
    own.delete(provider)
  }

  const dropOthersThan = useEffectEvent((current: string) => {
    for (const [provider, { draft }] of own) if (draft !== current) drop(provider)
  })
  useEffect(() => dropOthersThan(text), [text])

  const bringBack = useEffectEvent((scope: string, provider: string, isConnected: boolean) => {
    const saved = savedDraft(scope, provider).read()
    if (!saved) return
    if (Date.now() - saved.savedAt > CONNECT_OFFER_SAVED_TEXT_TTL_MS) return drop(provider, scope)
    const isComplete = isConnected && claimDataSourceCompletion(`connect-offer:${scope}`, provider)
    // The text comes back after a refused consent too. It stays saved then: the sign-in may still be open elsewhere.
    if (isComplete) drop(provider, scope)
    else if (own.has(provider)) return
    if (text.trim() !== "" && text !== saved.draft) return
    if (!isComplete) own.set(provider, { scope, draft: saved.draft })
    setText(saved.draft)
    focus()
  })
  useEffect(() => {
    if (locked) return
    for (const provider of ConnectorProvider.literals) bringBack(textScope, provider, statusOf(provider).connected)
  }, [statusOf, textScope, locked])

  return {
    drop,
    save: (provider: string): void => {
      savedDraft(textScope, provider).write({ draft: text, savedAt: Date.now() })
      own.set(provider, { scope: textScope, draft: text })
    },
  }
}
