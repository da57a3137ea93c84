import { Effect } from "effect"
import type { DesktopSessionResponse } from "../../shell/backend/api-answers.ts"
import type { ApiClientError } from "../../shell/backend/api-client-error.ts"
import type { ApiClient } from "../../shell/backend/api-client.ts"
import { RecordOwner, sendingAs } from "../../shell/backend/record-owner.ts"
import { putBounded } from "../relay/bounded-map.ts"

const MAX_REMEMBERED_OWNERS = 20

/**
 * The backend client's requests about recording sessions. A session belongs to the `RecordOwner` of its create request,
 * and every later request that names it goes out with that user's token or not at all.
 */
export const makeSessionApi = (apiClient: ApiClient) => {
  const owners = new Map<string, string | null>()
  const ownerOf = (sessionId: string): string | null => owners.get(sessionId) ?? null

  const rememberingOwner = (create: Effect.Effect<DesktopSessionResponse, ApiClientError>) =>
    Effect.tap(create, ({ sessionId }) =>
      RecordOwner.useSync((owner) => putBounded(owners, sessionId, owner, MAX_REMEMBERED_OWNERS)),
    )

  const asOwner =
    <Rest extends ReadonlyArray<unknown>, A>(
      operation: (sessionId: string, ...rest: Rest) => Effect.Effect<A, ApiClientError>,
    ) =>
    (sessionId: string, ...rest: Rest) =>
      sendingAs(ownerOf(sessionId), operation(sessionId, ...rest))

  const operations = {
    createDesktopSession: (input) => rememberingOwner(apiClient.createDesktopSession(input)),
    createDesktopPracticeSession: (input) => rememberingOwner(apiClient.createDesktopPracticeSession(input)),
    getDesktopSession: asOwner(apiClient.getDesktopSession),
    pauseDesktopSession: asOwner(apiClient.pauseDesktopSession),
    resumeDesktopSession: asOwner(apiClient.resumeDesktopSession),
    postTranscript: asOwner(apiClient.postTranscript),
    postParticipantEvent: asOwner(apiClient.postParticipantEvent),
    reportRecordingHealth: asOwner(apiClient.reportRecordingHealth),
    startWhisperSession: (input) => sendingAs(ownerOf(input.botSessionId), apiClient.startWhisperSession(input)),
    reportClientDiagnostic: (report) => {
      const sessionId = report.context["sessionId"]
      return sendingAs(
        typeof sessionId === "string" ? ownerOf(sessionId) : null,
        apiClient.reportClientDiagnostic(report),
      )
    },
  } satisfies Partial<ApiClient>

  return { ...operations, ownerOf }
}
export type SessionApi = ReturnType<typeof makeSessionApi>
