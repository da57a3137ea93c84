/*
 * Decides how a meeting is to be recorded and keeps the signs of a running recording in step with
 * it. The mode comes from the user's settings combined with the overrides of the meeting, both
 * read from the backend at each request. The `fire...` methods follow a capture: one for its
 * start, then one for either its end or its failed start, with the same mode so that the banner is
 * cleared again.
 */
import { Effect } from "effect"
import type { ConsentError } from "#contract/backend/backend-errors.ts"
import { type PerMeetingMode, resolveEffectiveMode } from "#contract/capture/recording-mode.ts"
import type { ConsentBindings, MeetingReference } from "./consent-bindings.ts"
import type { ConsentCardProducer } from "./consent-card-producer.ts"
import type { ConsentBanner } from "./consent-ipc-targets.ts"
import { HARDCODED_DISCLOSURE } from "./disclosure-texts.ts"

export interface ConsentManagerDeps {
  readonly bindings: ConsentBindings
  readonly banner: ConsentBanner
  readonly consentCard: Pick<ConsentCardProducer, "onNotetakerCaptureStarted" | "withdraw">
}

/**
 * Determines which recording mode applies, and shows the user that a recording is running. Only the notetaker needs the
 * banner and the card, since the bot is visible as a participant.
 */
export const makeConsentManager = ({ banner, bindings, consentCard }: ConsentManagerDeps) => {
  const getRecordingMode = Effect.map(bindings.readSettings, ({ recordingMode }) => recordingMode)

  return {
    getRecordingMode,
    setRecordingMode: bindings.updateRecordingMode,
    getSuggestedDisclosureLanguage: Effect.succeed(HARDCODED_DISCLOSURE),
    hasAcknowledgedOnboarding: Effect.map(bindings.readSettings, ({ onboardingAckAt }) => onboardingAckAt !== null),
    recordOnboardingAcknowledgement: bindings.recordOnboardingAck,
    isChatInjectionEnabled: Effect.map(bindings.readSettings, ({ chatInjectionEnabled }) => chatInjectionEnabled),
    setChatInjectionEnabled: bindings.setChatInjectionEnabled,

    fireCallStartConsent: ({ mode }: { readonly mode: PerMeetingMode | null }): void => {
      if (mode !== "notetaker") return
      banner.setBannerVisible(true)
      consentCard.onNotetakerCaptureStarted()
    },
    // Leaves the consent card alone. It may stay on screen after the call until the user deals
    // with it.
    fireCallEndedConsent: (mode: PerMeetingMode | null): void => {
      if (mode === "notetaker") banner.setBannerVisible(false)
    },
    // A start that was rolled back recorded nothing, so the card has to go too, even if it is
    // still loading.
    fireCallStartFailedConsent: (mode: PerMeetingMode | null): void => {
      if (mode !== "notetaker") return
      banner.setBannerVisible(false)
      consentCard.withdraw()
    },

    getEffectiveRecordingMode: Effect.fnUntraced(function* (
      meeting: MeetingReference | null,
      options: { readonly substituteDoNotRecordWithDefault?: boolean } = {},
    ): Effect.fn.Return<PerMeetingMode | null, ConsentError> {
      // Without a meeting there is nothing that an override could apply to.
      if (meeting === null) return yield* getRecordingMode
      // If either read fails, the whole result is an error. Falling back to the global mode could
      // record a meeting that the user has excluded.
      const [globalMode, override] = yield* Effect.all([getRecordingMode, bindings.readPerMeetingOverride(meeting)], {
        concurrency: "unbounded",
      })
      const mode = resolveEffectiveMode(globalMode, override)
      // With the option set, a meeting marked "do_not_record" gets the global mode, for example
      // "notetaker". Other overrides still apply.
      return mode === "do_not_record" && options.substituteDoNotRecordWithDefault ? globalMode : mode
    }),
  }
}
export type ConsentManager = ReturnType<typeof makeConsentManager>
