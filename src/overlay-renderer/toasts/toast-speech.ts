import type { OverlayShowPayload } from "#contract/overlay/overlay.ts"
import { toNoticeCard } from "./notice-texts.ts"
import { toToastViewModel } from "./toast-view-model.ts"

/** Its texts, without its buttons. */
export const toastSpeech = (toast: OverlayShowPayload): string => {
  const { callCard, variant } = toast
  const isResponse = variant === "prompt_response"
  const texts =
    variant === "call_card" ? callCard : isResponse ? toToastViewModel(toast) : toNoticeCard({ ...toast, variant })
  return texts ? `${texts.title}\n${texts.subtitle}` : ""
}
