import type { OverlayShowPayload } from "#contract/overlay/overlay.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { PromptKind } from "#contract/overlay/quick-prompt.ts"

export interface ToastViewModel {
  readonly title: string
  readonly subtitle: string
  readonly primaryLabel: string
  readonly hideCta: boolean
  readonly treatment: "default" | "error"
  readonly promptKind: PromptKind | null
}

export const toToastViewModel = ({ promptResponse }: Pick<OverlayShowPayload, "promptResponse">): ToastViewModel => {
  const answered = promptResponse?.outcome === "answered"
  return {
    title: PRODUCT_NAME,
    subtitle: promptResponse?.body ?? "Couldn't get an answer. Try again.",
    primaryLabel: "Open in thread",
    hideCta: !answered || promptResponse.threadId === null,
    treatment: answered ? "default" : "error",
    promptKind: promptResponse?.prompt ?? null,
  }
}

export const showsBody = ({ subtitle, treatment }: ToastViewModel): boolean => treatment === "error" || subtitle !== ""

export const showsCopy = ({ subtitle, treatment }: ToastViewModel): boolean =>
  treatment === "default" && subtitle.trim() !== ""
