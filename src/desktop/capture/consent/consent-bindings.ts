/*
 * Translates between the backend's settings API and the values that the consent and ad-hoc code
 * works with. Reads fetch the settings or overrides afresh and convert them, while writes send
 * just the changed field or an acknowledgement. Failures of the API client come out as
 * `ConsentError`, so callers handle a single error type.
 */
import { Effect } from "effect"
import { ConsentError } from "#contract/backend/backend-errors.ts"
import { desktopSettingsFromBody } from "#contract/shell/desktop-settings.ts"
import {
  type AdHocBehavior,
  indexMeetingOverrides,
  overrideFromWire,
  type RecordingMode,
  resolveMeetingOverride,
} from "#contract/capture/recording-mode.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"

/** "unknown": the backend predates the consent card, so it can't store an acknowledgement. */
export type ConsentCardAck = "pending" | "acknowledged" | "unknown"

export interface MeetingReference {
  readonly id: string
  readonly seriesId: string | null
}

type Api = Pick<
  ApiClient,
  | "getDesktopSettings"
  | "listPerMeetingOverrides"
  | "recordConsentCardAck"
  | "recordOnboardingAck"
  | "updateDesktopSettings"
>

/**
 * `send` is called anew at each run, not when the effect is built. Of the original error only the
 * message survives, for example "answered 503".
 */
const request = <A>(send: () => Effect.Effect<A, ApiClientError>): Effect.Effect<A, ConsentError> =>
  Effect.mapError(Effect.suspend(send), ({ message }) => new ConsentError({ message }))

/** The user's recording settings at the backend. Nothing is cached: another device may have changed them. */
export const makeConsentBindings = (api: Api) => {
  // A description of the request, not its answer. Two effects built on it send two requests.
  const settingsBody = request(() => api.getDesktopSettings())
  const readSettings = Effect.map(settingsBody, desktopSettingsFromBody)
  const update = (changes: Parameters<Api["updateDesktopSettings"]>[0]) =>
    Effect.asVoid(request(() => api.updateDesktopSettings(changes)))

  return {
    consent: {
      readSettings,
      updateRecordingMode: (recordingMode: RecordingMode) => update({ recordingMode }),
      setChatInjectionEnabled: (chatInjectionEnabled: boolean) => update({ chatInjectionEnabled }),
      recordOnboardingAck: Effect.asVoid(request(() => api.recordOnboardingAck())),
      readConsentCardAck: Effect.map(settingsBody, ({ consentCardAckAt }): ConsentCardAck => {
        // Needs the raw body: a missing key means that the backend doesn't know the card, whereas
        // null means that the user hasn't acknowledged it yet.
        if (consentCardAckAt === undefined) return "unknown"
        return consentCardAckAt === null ? "pending" : "acknowledged"
      }),
      recordConsentCardAck: Effect.asVoid(request(() => api.recordConsentCardAck())),
      // Fetches all overrides and picks the one for this meeting. If its series says
      // "do_not_record" and the event itself "call_participant", the event wins.
      readPerMeetingOverride: (meeting: MeetingReference) =>
        Effect.map(
          request(() => api.listPerMeetingOverrides()),
          (rows) => resolveMeetingOverride(indexMeetingOverrides(rows.map(overrideFromWire)), meeting),
        ),
    },
    adHoc: {
      readSettings,
      setAdHocBehavior: (adHocBehavior: AdHocBehavior) => update({ adHocBehavior }),
    },
  }
}
export type ConsentBindings = ReturnType<typeof makeConsentBindings>["consent"]
