import { Effect } from "effect"
import { RECORDING_SESSION_NOT_FOUND_TAG } from "#contract/backend/backend-errors.ts"
import { CaptureError } from "#contract/capture/capture-errors.ts"
import { suggestionsLinkFor } from "#contract/meeting-link/suggestions-link.ts"
import { logWarning } from "../../common/log-lines.ts"
import type { DesktopSessionResponse } from "../../shell/backend/api-answers.ts"
import type { PracticeSessionInput } from "../../shell/backend/api-bodies.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import type { DeliveryBuffer } from "../../shell/backend/delivery-buffer.ts"
import type { BackendSessions } from "../orchestrator/collaborators.ts"
import type { SessionReconciliation } from "../relay/session-reconciliation.ts"
import type { CaptureStateWrapper } from "./capture-state-wrapper.ts"

interface BackendSessionsDeps extends Pick<CaptureStateWrapper, "stampBackendSessionId"> {
  readonly apiClient: Pick<
    ApiClient,
    | "createDesktopPracticeSession"
    | "createDesktopSession"
    | "pauseDesktopSession"
    | "resumeDesktopSession"
    | "startWhisperSession"
  >
  readonly sessionEnd: Pick<DeliveryBuffer<string>, "enqueue">
  readonly marker: Pick<SessionReconciliation, "clearActive" | "markActive">
}

const toCaptureError = ({ errorTag, message, status }: ApiClientError) =>
  new CaptureError({ message, status, errorTag })

export const makeBackendSessions = ({
  apiClient,
  marker,
  sessionEnd,
  stampBackendSessionId,
}: BackendSessionsDeps): BackendSessions => {
  const created = (
    { recallSdkUploadId }: PracticeSessionInput,
    request: Effect.Effect<DesktopSessionResponse, ApiClientError>,
  ) =>
    request.pipe(
      Effect.mapError(toCaptureError),
      Effect.tap(({ sessionId }) =>
        recallSdkUploadId ? stampBackendSessionId(recallSdkUploadId, sessionId) : Effect.void,
      ),
    )

  return {
    create: (input) => created(input, apiClient.createDesktopSession(input)),
    createPractice: (input) => created(input, apiClient.createDesktopPracticeSession(input)),
    markActive: marker.markActive,

    // In this order, so that the session is in one of the two files whenever the process dies.
    end: (sessionId, userId) => {
      sessionEnd.enqueue(sessionId, userId)
      marker.clearActive(sessionId)
    },

    pause: (sessionId) =>
      Effect.catch(Effect.asVoid(apiClient.pauseDesktopSession(sessionId)), ({ message }) =>
        logWarning("desktop pause: backend session pause failed (best-effort)", { error: message, sessionId }),
      ),

    resume: (sessionId) =>
      apiClient.resumeDesktopSession(sessionId).pipe(
        Effect.as({ ended: false }),
        Effect.catch(({ errorTag, message }) =>
          errorTag === RECORDING_SESSION_NOT_FOUND_TAG
            ? Effect.succeed({ ended: true })
            : logWarning("desktop resume: backend session resume failed (best-effort)", {
                error: message,
                sessionId,
              }).pipe(Effect.as({ ended: false })),
        ),
      ),

    startWhisper: (input) =>
      apiClient
        .startWhisperSession({ ...input, meetingLink: suggestionsLinkFor(input.meetingLink) })
        .pipe(Effect.asVoid, Effect.mapError(toCaptureError)),
  }
}
