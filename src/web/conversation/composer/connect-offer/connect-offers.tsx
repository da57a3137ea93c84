import { type Ref, useImperativeHandle, useState } from "react"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { hasSavedDrafts } from "./offer-storage.ts"
import type { ComposerDraft, Paste } from "./use-connect-offer.ts"

const ConnectOfferList = optionalOnDemand(async () => (await import("./connect-offer-list.tsx")).ConnectOfferList)

export type PasteObserver = (pasted: string) => void

/** Loads the offers, with every connector's logo, only once a link is pasted or a saved text may have to come back. */
export const ConnectOffers = ({ ref, ...draft }: ComposerDraft & { readonly ref: Ref<PasteObserver> }) => {
  const { text, threadId } = draft
  const [isNeeded, setNeeded] = useState(hasSavedDrafts)
  const [pastes, setPastes] = useState<ReadonlyArray<Paste>>([])
  useImperativeHandle(
    ref,
    () => (pasted) => {
      if (!/https?:\/\//i.test(pasted)) return
      setNeeded(true)
      setPastes((waiting) => [...waiting, { pasted, threadId }])
    },
    [threadId],
  )

  // Only on the change to blank: a paste is heard before its text is in the composer.
  const isBlank = text.trim() === ""
  const [wasBlank, setWasBlank] = useState(isBlank)
  if (wasBlank !== isBlank) {
    setWasBlank(isBlank)
    if (isBlank) setPastes([])
  }

  return isNeeded && <ConnectOfferList {...draft} pastes={pastes} onPastesTaken={() => setPastes([])} />
}
