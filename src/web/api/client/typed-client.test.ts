import { Effect, Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { describe, expect, expectTypeOf, test, vi } from "vitest"
import { WhisperGroup } from "../assistance/whisper-group.ts"
import { CalendarGroup } from "../calendar/calendar-group.ts"
import { apiError } from "../common/api-error.ts"
import { InvitationsByTokenGroup } from "../team/invitations-by-token-group.ts"
import { ThreadNavGroup } from "../threads/thread-nav-group.ts"
import { ThreadReadStateJson } from "../threads/thread-nav.ts"
import type { ThreadWire } from "../threads/thread.ts"
import { ThreadsGroup } from "../threads/threads-group.ts"
import { UsageGroup } from "../usage/usage-group.ts"
import { ApiClient } from "./api-client.ts"
import { timeLimit } from "./failures.ts"
import { PublicApiClient } from "./public-api-client.ts"
import { answer, connectToScript, dropConnection } from "#testing/scripted-server.ts"

const id = "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01"
const getThread = ApiClient.call(ThreadsGroup, "getThread", { path: { id } })
const failureOf = <E>(call: Effect.Effect<unknown, E>) => Effect.runPromise(Effect.flip(call))

describe("a request", () => {
  const cursor = Buffer.from(`{"unread":true,"lastMessageAt":"2026-03-02T09:00:00.000Z","id":"${id}"}`).toString(
    "base64url",
  )

  test.each<[string, Effect.Effect<unknown, unknown>]>([
    [
      "/calendar/meetings/a%2Fb%20c%3Fd",
      ApiClient.call(CalendarGroup, "getMeetingDetails", { path: { meetingId: "a/b c?d" } }),
    ],
    ["/calendar/meetings", ApiClient.call(CalendarGroup, "getUpcomingMeetings", { urlParams: { end: undefined } })],
    [
      "/calendar/meetings?end=1970-01-01T00%3A00%3A00.000Z",
      ApiClient.call(CalendarGroup, "getUpcomingMeetings", { urlParams: { end: new Date(0) } }),
    ],
    [
      "/threads/by-anchor?calendarEventId=a&calendarEventId=b",
      ApiClient.call(ThreadsGroup, "resolveMeetingThreadsByAnchor", { urlParams: { calendarEventId: ["a", "b"] } }),
    ],
    [
      `/threads/nav?limit=20&cursor=${cursor}`,
      ApiClient.call(ThreadNavGroup, "getThreadNav", {
        urlParams: { limit: 20, cursor: Schema.decodeSync(ThreadReadStateJson)(cursor) },
      }),
    ],
  ])("goes to %s", async (path, call) => {
    const { requests } = await connectToScript(answer(418))
    await failureOf(call)
    expect(requests.map(({ url }) => url)).toEqual([`/api/v1${path}`])
  })

  test("carries its payload as JSON", async () => {
    const { requests } = await connectToScript(answer(418))
    await failureOf(ApiClient.call(ThreadsGroup, "updateThread", { path: { id }, payload: { title: null } }))
    expect(requests).toMatchObject([
      { method: "PUT", headers: { "content-type": "application/json" }, body: '{"title":null}' },
    ])
  })

  test.each<[string, Effect.Effect<unknown, unknown>]>([
    ["an id that is no UUID", ApiClient.call(ThreadsGroup, "getThread", { path: { id: "nav" } })],
    [
      "a dot segment",
      PublicApiClient.call(InvitationsByTokenGroup, "previewInvitationByToken", { path: { token: ".." } }),
    ],
    ["a limit out of range", ApiClient.call(ThreadNavGroup, "getThreadNav", { urlParams: { limit: 101 } })],
    ["a blank title", ApiClient.call(ThreadsGroup, "updateThread", { path: { id }, payload: { title: "  " } })],
    ["no switch to set", ApiClient.call(WhisperGroup, "setLiveCallSuggestionSwitches")],
  ])("with %s is not sent", async (_, call) => {
    const { requests } = await connectToScript(answer(200))
    expect(await failureOf(call)).toMatchObject({ _tag: "ParseError" })
    expect(requests).toEqual([])
  })
})

describe("an answer", () => {
  const tagged = (status: number, _tag: string) => answer(status, { _tag, message: "said" })

  test.each([
    ["the endpoint's error", tagged(404, "ThreadNotFound"), { _tag: "ThreadNotFound", message: "said" }],
    ["one error of a status", tagged(401, "Unauthorized"), { _tag: "Unauthorized" }],
    ["another of the same status", tagged(401, "AccessEndedRefusal"), { _tag: "AccessEndedRefusal" }],
    ["refused input", tagged(400, "HttpApiDecodeError"), { _tag: "HttpApiDecodeError", message: "said" }],
    ["another body at a declared status", tagged(404, "Other"), { _tag: "ParseError" }],
    ["a success that doesn't fit", answer(200, { id: 1 }), { _tag: "ParseError" }],
    ["a success that is no JSON", answer(200, "<html>"), { _tag: "ParseError" }],
    ["an undeclared status", tagged(409, "ThreadNotFound"), { _tag: "ResponseError", status: 409 }],
    ["a dropped connection", dropConnection, { _tag: "RequestError", reason: "Transport" }],
  ])("fails with %s", async (_, script, expected) => {
    await connectToScript(script)
    expect(await failureOf(getThread)).toMatchObject(expected)
  })

  test("whose body is cut off is a failure of the network, not of the schema", async () => {
    await connectToScript(({ response }) => response.writeHead(200).write('{"id":', () => response.socket?.end()))
    expect(await failureOf(getThread)).toMatchObject({ _tag: "RequestError", reason: "Transport" })
  })

  test.each([
    [answer(404), "InvitationLinkUnavailable"],
    [answer(404, { _tag: "InvitationNotFound", invitationId: id }), "InvitationNotFound"],
  ])("distinguishes an empty 404 from one with a body (%#)", async (script, _tag) => {
    await connectToScript(script)
    const preview = PublicApiClient.call(InvitationsByTokenGroup, "previewInvitationByToken", { path: { token: "t" } })
    expect(await failureOf(preview)).toMatchObject({ _tag })
  })

  test("can be a failure at 207", async () => {
    class HalfDone extends apiError<HalfDone>()("HalfDone", 207) {}
    const group = HttpApiGroup.make("g").add(HttpApiEndpoint.post("connect", "/x", { error: HalfDone }))
    await connectToScript(tagged(207, "HalfDone"))
    await expect(ApiClient.mutation(group, "connect")()).rejects.toBeInstanceOf(HalfDone)
  })

  test("is text if the endpoint declares it, and includes the response on request", async () => {
    await connectToScript(answer(200, "a,b\n", { "content-type": "text/csv" }))
    const exportUsage = ApiClient.mutation(UsageGroup, "exportUsage", { withResponse: true })
    const [csv, response] = await exportUsage({ urlParams: { start: "s", end: "e" } })
    expect([csv, response.status]).toEqual(["a,b\n", 200])
  })

  test("that takes too long is aborted", async () => {
    const { requests } = await connectToScript(() => {})
    expect(await failureOf(getThread.pipe(timeLimit(200)))).toMatchObject({ _tag: "TimeoutException" })
    await vi.waitFor(() => expect(requests.every(({ response }) => response.closed)).toBe(true))
  })
})

test("the declaration types the input, the answer and the failures", () => {
  expectTypeOf<Effect.Success<typeof getThread>>().toEqualTypeOf<ThreadWire>()
  expectTypeOf<Effect.Error<typeof getThread>["_tag"]>().toEqualTypeOf<
    | "ThreadNotFound"
    | "Unauthorized"
    | "AccessEndedRefusal"
    | "UpgradeRequired"
    | "RequestError"
    | "ResponseError"
    | "ParseError"
    | "HttpApiDecodeError"
  >()
  // @ts-expect-error The path is needed.
  ApiClient.query(ThreadsGroup, "getThread")
  // @ts-expect-error A stream is no query.
  ApiClient.query(CalendarGroup, "subscribeCalendarEvents")
  // @ts-expect-error The group needs a token.
  PublicApiClient.query(ThreadsGroup, "listThreads")
})
