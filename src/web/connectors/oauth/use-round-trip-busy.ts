import { useState } from "react"
import { useConsentWaitEnd } from "./use-consent-wait-end.ts"

/** The busy state of a button that sends the user to a consent page. It ends by itself when the wait does. */
export const useRoundTripBusy = () => {
  const [isBusy, setBusy] = useState(false)
  useConsentWaitEnd(isBusy, () => setBusy(false))
  return [isBusy, setBusy] as const
}
