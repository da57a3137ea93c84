import { Effect } from "effect"
import type { ConsentError } from "#contract/backend/backend-errors.ts"
import { type CallCardModel, consentCallCard } from "#contract/overlay/call-card.ts"
import type { NotificationOverlayVariant } from "#contract/overlay/overlay.ts"
import { logError, logInfo, logWarning } from "../../common/log-lines.ts"
import type { RunFork } from "../../common/run-fork.ts"
import type { ConsentCardAck } from "./consent-bindings.ts"

const SKIPPED = "desktop.consent.card.skipped"

export interface ConsentCardProducerDeps {
  readonly readAck: Effect.Effect<ConsentCardAck, ConsentError>
  readonly recordAck: Effect.Effect<void, ConsentError>
  /** The overlay asks `stillWanted` once its window has loaded, which can take a while. */
  readonly show: (card: CallCardModel, stillWanted: () => boolean) => void
  readonly captureActive: () => boolean
  readonly displayedCallCard: () => CallCardModel | null
  readonly displayedToastVariant: () => NotificationOverlayVariant | null
  readonly dismiss: () => void
  readonly runFork: RunFork
}

export interface ConsentCardProducer {
  readonly onNotetakerCaptureStarted: () => void
  /** Called when the latest start was rolled back. Removes its card, or keeps it from appearing. */
  readonly withdraw: () => void
  readonly acknowledge: () => void
}

/**
 * Shows a card that reminds the user to tell the other participants about the recording. It appears at every recording
 * until the user has acknowledged it once.
 */
export const makeConsentCardProducer = (deps: ConsentCardProducerDeps): ConsentCardProducer => {
  let generation = 0
  let shownBy: number | null = null
  let withdrawnGeneration: number | null = null

  /** Returns why the card can't be shown now, or null. It must not replace a card that waits for the user's answer. */
  const blockerOf = (start: number) => {
    if (start === withdrawnGeneration || !deps.captureActive()) return "capture_inactive"
    if (deps.displayedCallCard() !== null) return "call_card_displayed"
    const variant = deps.displayedToastVariant()
    return variant === "still_recording" || variant === "stop_failed" ? "recording_card_displayed" : null
  }

  const isStillWanted = (start: number): boolean => {
    const reason = blockerOf(start)
    if (reason === null) return true
    if (shownBy === start) shownBy = null
    deps.runFork(logInfo(SKIPPED, { reason }))
    return false
  }

  const offerCard = Effect.fnUntraced(function* (start: number) {
    const ack = yield* deps.readAck
    const reason = ack === "pending" ? blockerOf(start) : ack
    if (reason !== null) return yield* logInfo(SKIPPED, { reason })
    yield* logInfo("desktop.consent.card.shown")
    shownBy = start
    deps.show(consentCallCard(), () => isStillWanted(start))
  })

  return {
    onNotetakerCaptureStarted: () =>
      void deps.runFork(
        Effect.catch(offerCard(++generation), ({ message }) =>
          logWarning(SKIPPED, { reason: "unknown", error: message }),
        ),
      ),
    withdraw: () => {
      withdrawnGeneration = generation
      if (shownBy !== generation) return
      if (deps.displayedCallCard()?.situation === "consent") deps.dismiss()
      shownBy = null
    },
    acknowledge: () =>
      void deps.runFork(
        Effect.catch(deps.recordAck, ({ message }) => logError("desktop.consent.card.ack_failed", { error: message })),
      ),
  }
}
