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

  return {
    createDesktopSession: (input) => rememberingOwner(apiClient.createDesktopSession(input)),
    createDesktopPracticeSession: (input) => rememberingOwner(apiClient.createDesktopPracticeSession(input)),
    pauseDesktopSession: asOwner(apiClient.pauseDesktopSession),
    resumeDesktopSession: asOwner(apiClient.resumeDesktopSession),
    startWhisperSession: (input) => sendingAs(ownerOf(input.botSessionId), apiClient.startWhisperSession(input)),
  } satisfies Partial<ApiClient>
}
