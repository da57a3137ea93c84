import type { RunFork } from "../../common/run-fork.ts"
import { makeAdHocBehaviorManager } from "../../overlay-control/call-cards/ad-hoc-behavior-manager.ts"
import type { NotificationManager } from "../../overlay-control/windows/notification-manager.ts"
import type { ToastWindow } from "../../overlay-control/windows/toast-window.ts"
import { makeConsentBindings } from "../consent/consent-bindings.ts"
import { makeConsentCardProducer } from "../consent/consent-card-producer.ts"
import { makeConsentIpcTargets, type RendererPush } from "../consent/consent-ipc-targets.ts"
import { makeConsentManager } from "../consent/consent-manager.ts"

export interface ConsentServicesDeps {
  readonly apiClient: Parameters<typeof makeConsentBindings>[0]
  readonly rendererPush: RendererPush
  readonly notifications: NotificationManager
  readonly overlay: Pick<ToastWindow, "currentCallCard" | "currentToastVariant" | "dismiss">
  readonly runFork: RunFork
}

/** The user's recording settings, and the banner and the card that show a recording to them. */
export const makeConsentServices = (
  { apiClient, notifications, overlay, rendererPush, runFork }: ConsentServicesDeps,
  captureActive: () => boolean,
) => {
  const bindings = makeConsentBindings(apiClient)
  const { banner } = makeConsentIpcTargets(rendererPush)
  const consentCard = makeConsentCardProducer({
    readAck: bindings.consent.readConsentCardAck,
    recordAck: bindings.consent.recordConsentCardAck,
    show: (callCard, stillWanted) =>
      notifications.notify(
        "consent_card",
        { title: callCard.title, body: callCard.subtitle, callCard },
        { stillWanted },
      ),
    captureActive,
    displayedCallCard: overlay.currentCallCard,
    displayedToastVariant: overlay.currentToastVariant,
    dismiss: overlay.dismiss,
    runFork,
  })
  return {
    consentCard,
    consent: makeConsentManager({ bindings: bindings.consent, banner, consentCard }),
    adHoc: makeAdHocBehaviorManager(bindings.adHoc),
  }
}
