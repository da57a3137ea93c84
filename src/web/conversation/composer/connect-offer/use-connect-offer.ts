import { useLocation } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { outcomeFailure } from "#web/account/action-outcome.ts"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { type ConnectOffer, findConnectOffers } from "./connect-offer-rules.ts"
import { offerShownAt, offerSuppression } from "./offer-storage.ts"
import { useSavedDrafts } from "./use-saved-drafts.ts"

export interface ComposerDraft {
  /** Null for a thread that doesn't exist yet. */
  readonly threadId: string | null
  readonly text: string
  readonly setText: (text: string) => void
  /** The text can't be written now. */
  readonly locked: boolean
  readonly focus: () => void
}

export interface Paste {
  readonly pasted: string
  readonly threadId: string | null
}

export interface ConnectOfferOptions extends ComposerDraft {
  /** They wait in the composer until this code and the connectors' statuses have loaded. */
  readonly pastes: ReadonlyArray<Paste>
  readonly onPastesTaken: () => void
}

type ScopedOffer = ConnectOffer & { readonly scope: string }

export const useConnectOffer = ({ onPastesTaken, pastes, ...draft }: ConnectOfferOptions) => {
  const { focus, text, threadId } = draft
  const { showToast } = useGlobalToast()
  const { connect, statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const { pathname, searchStr } = useLocation()
  const [newThreadScope] = useState(() => `new:${crypto.randomUUID()}`)
  const scope = threadId ?? newThreadScope
  const savedDrafts = useSavedDrafts(threadId ?? `new:${pathname}`, draft, statusByProvider)

  const [connecting] = useState(() => new Set<string>())
  const [offers, setOffers] = useState<ReadonlyArray<ScopedOffer>>([])
  const isBlank = text.trim() === ""
  if (offers.some((offer) => isBlank || offer.scope !== scope)) setOffers([])
  const offerOf = (provider: string) => offers.find((offer) => offer.provider === provider)

  const presentPastes = useEffectEvent(() => {
    onPastesTaken()
    const now = Date.now()
    const texts = pastes.flatMap((paste) => (paste.threadId === threadId ? paste.pasted : []))
    const found = findConnectOffers(texts.join("\n"), {
      statusOf: statusByProvider,
      isSuppressed: (provider) => offerSuppression(provider).read() !== null,
      shownAt: (provider) => offerShownAt(scope, provider).read(),
      now,
    }).filter(({ provider }) => !offerOf(provider) && !connecting.has(provider))
    for (const offer of found) {
      offerShownAt(scope, offer.provider).write(now)
      const properties = { connector: offer.provider, url_host: offer.knownHost }
      getAnalytics().trackEvent("connector.connect_offer.presented", properties)
      setOffers((shown) => [...shown, { ...offer, scope }])
    }
  })
  const canPresent = pastes.length > 0 && !statusUnconfirmed && !isBlank
  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- Presenting also writes to storage and analytics.
    if (canPresent) presentPastes()
  }, [canPresent])

  const answer = (provider: string, decision: "yes" | "no" | "dont_ask") => {
    setOffers((shown) => shown.filter((offer) => offer.provider !== provider))
    offerShownAt(scope, provider).write(Date.now())
    getAnalytics().trackEvent("connector.connect_offer.decided", { connector: provider, decision })
    focus()
  }

  const accept = async (provider: string): Promise<void> => {
    const offer = offerOf(provider)
    if (!offer || connecting.has(provider)) return
    connecting.add(provider)
    answer(provider, "yes")
    savedDrafts.save(provider)
    const outcome = await connect(provider, null, { returnPath: pathname + searchStr }).catch(() =>
      outcomeFailure("Please try again."),
    )
    connecting.delete(provider)
    if (outcome._tag !== "failure") return
    savedDrafts.drop(provider)
    setOffers((shown) => (shown.some((other) => other.provider === provider) ? shown : [...shown, offer]))
    const title = `Couldn't connect ${connectorProviderLabel(provider)}`
    showToast({ variant: "error", title, description: outcome.error })
  }

  return {
    offers,
    accept,
    decline: (provider: string): void => answer(provider, "no"),
    dontAsk: (provider: string): void => {
      offerSuppression(provider).write("1")
      answer(provider, "dont_ask")
    },
  }
}
