import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { jsonRequest, JsonRequestError } from "#web/api/client/json-request.ts"

export type ThreadExists = (threadId: string) => Promise<boolean | "error">

export const threadExists: ThreadExists = (threadId) =>
  jsonRequest(`${API_V1_PREFIX}/threads/${encodeURIComponent(threadId)}`, { expectedStatuses: [404] }).then(
    () => true,
    (error: unknown) => (error instanceof JsonRequestError && error.status === 404 ? false : "error"),
  )

/** "phantom": the session's thread has been deleted. "proceed": the check failed, so the thread is assumed to exist. */
export const threadExistence = async (threadId: string | null, check: ThreadExists) => {
  if (threadId === null) return "null"
  const answer = await check(threadId)
  if (answer === "error") return "proceed"
  return answer ? "exists" : "phantom"
}
