import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { jsonRequest, JsonRequestError } from "#web/api/client/json-request.ts"

export type ThreadExists = (threadId: string) => Promise<boolean | "error">

export const threadExists: ThreadExists = (threadId) =>
  jsonRequest(`${API_V1_PREFIX}/threads/${encodeURIComponent(threadId)}`, { expectedStatuses: [404] }).then(
    () => true,
    (error: unknown) => (error instanceof JsonRequestError && error.status === 404 ? false : "error"),
  )

/** A session can outlive its thread: that is a phantom. Where the check can't tell, the user proceeds to the thread. */
export const threadExistence = async (threadId: string | null, check: ThreadExists) => {
  if (threadId === null) return "null"
  const answer = await check(threadId)
  if (answer === "error") return "proceed"
  return answer ? "exists" : "phantom"
}
