/*
 * Keeps the tokens of a simulated identity service in memory, so that they survive when a test
 * replaces the app that holds them. A request takes effect as soon as it is sent, but its answer
 * arrives only after `answerMs`. Closing the connections in between makes the caller fail although
 * the tokens have already changed.
 */
import type { Fetch } from "../../common/fetch.ts"
import type { TestRuntime } from "../../common/test-runtime.fixture.ts"
import { granted, TOKEN_LIFE_MS } from "./session.fixture.ts"
import { accessTokenOf } from "./tokens.fixture.ts"

/**
 * A fake identity service that outlives the app. As with the real one, a refresh token works once, and an answer is lost
 * if its connection closes.
 */
export const makeIdentityService = () => {
  const refreshTokens = new Map<string, string>()
  const accessTokens = new Map<string, number>()
  const answersUnderWay = new Set<() => void>()
  let serial = 0

  const service = {
    /** Who signs in at the next code exchange. */
    visitor: "mara",
    isDown: false,
    answerMs: 200,
    // A token that isn't in the map counts as expired at 0, and a known one is refused from the
    // exact millisecond of its expiry.
    accepts: (token: string, time: number): boolean => (accessTokens.get(token) ?? 0) > time,
    revokeAccessTokens: () => accessTokens.clear(),
    closeConnections: async (): Promise<void> => {
      for (const lose of answersUnderWay) lose()
      answersUnderWay.clear()
    },
    fetchOn:
      ({ now, scheduleTimeout }: Pick<TestRuntime, "now" | "scheduleTimeout">): Fetch =>
      async (url, { body }) => {
        // This spends the refresh token before the wait, so a caller that loses the answer is left
        // with a token that no longer works.
        const answer = respond(url, String(body), now())
        await new Promise<void>((arrive, fail) => {
          scheduleTimeout(arrive, service.answerMs)
          // Entries of answered requests stay in the set; failing a promise that has already
          // settled does nothing.
          answersUnderWay.add(() => fail(new Error("net::ERR_ABORTED")))
        })
        return answer
      },
  }

  const respond = (url: string, body: string, time: number): Response => {
    if (service.isDown) return new Response("", { status: 503 })
    if (url.endsWith("/oauth/revoke")) return Response.json({})
    const form = new URLSearchParams(body)
    const spent = form.get("refresh_token")
    // A form without a refresh token counts as a code exchange and signs in the current visitor. A
    // spent or unknown refresh token finds no user and gets a 403.
    const userId = spent === null ? service.visitor : refreshTokens.get(spent)
    if (userId === undefined) return Response.json({ error: "invalid_grant" }, { status: 403 })
    if (spent !== null) refreshTokens.delete(spent)
    serial++
    refreshTokens.set(`refresh-${serial}`, userId)
    accessTokens.set(accessTokenOf(userId, serial), time + TOKEN_LIFE_MS)
    return granted(userId, serial)
  }
  return service
}
