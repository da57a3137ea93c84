import { expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { jsonRequest, type JsonRequestError } from "./json-request.ts"
import { answer, connectToScript, dropConnection } from "#testing/scripted-server.ts"
import { reportUnexpectedApiFailure } from "./unexpected-failure.ts"

test("sends JSON with the client's bearer, never the caller's", async () => {
  const { requests } = await connectToScript(answer(200, { ok: true }))
  const headers = { aUthorization: "Bearer mine", "X-Own": "kept" }
  expect(await jsonRequest("/x", { method: "patch", headers, body: '{"a":1}' })).toEqual({ ok: true })
  await jsonRequest("/x", { method: "TRACE" })
  const sent = { authorization: "Bearer token", "content-type": "application/json" }
  expect(requests).toMatchObject([
    { method: "PATCH", body: '{"a":1}', headers: { ...sent, "x-own": "kept" } },
    { method: "GET", headers: sent },
  ])
})

test.each([
  ["a tagged refusal", answer(404, { _tag: "Gone", message: "gone", status: 1 }), {}, ["gone", "Gone", 404], 0],
  ["fields of other types", answer(400, { _tag: "Bad", message: 1 }), {}, ["HTTP 400", "Bad", 400], 0],
  ["a page of HTML", answer(500, "<html>"), {}, ["HTTP 500", undefined, 500], 1],
  ["the same in silence", answer(500, "<html>"), { silent: true }, ["HTTP 500", undefined, 500], 0],
  ["a status that is not listed", answer(409), { expectedStatuses: [400] }, ["HTTP 409", undefined, 409], 1],
  ["an empty success", answer(200), {}, [expect.any(String), undefined, 200], 0],
  ["no answer", dropConnection, {}, ["fetch failed", undefined, undefined], 0],
])("rejects on %s", async (_, script, options, expected, reports) => {
  await connectToScript(script)
  const events = recordAnalytics()
  const failure = await jsonRequest("/x", options).catch(({ _tag, message, status }: JsonRequestError) => [
    message,
    _tag,
    status,
  ])
  expect(failure).toEqual(expected)
  expect(events).toHaveLength(reports)
})

test.each([
  [{ name: "AbortError" }, undefined, null],
  [{ status: 401 }, [400], null],
  [{ status: 404 }, undefined, null],
  [{ status: 503 }, [503], null],
  [{}, [400], "network_error"],
  [{ status: 409 }, [400], "client_error"],
  [{ status: 500 }, undefined, "server_error"],
  [{ status: 302 }, undefined, "unknown"],
])("the failure %j with the expected statuses %j is reported as %s", (failure, expectedStatuses, bucket) => {
  const events = recordAnalytics()
  reportUnexpectedApiFailure(failure, {}, { expectedStatuses })
  expect(events[0]?.[1]?.failureBucket ?? null).toBe(bucket)
})

test.each([
  ["/threads?search=secret#top", "/threads"],
  ["https://app.example/a/b?c", "/a/b"],
  ["voice/session", null],
])("reports the address %s as %s", (url, urlPath) => {
  const events = recordAnalytics()
  reportUnexpectedApiFailure({}, { url })
  expect(events).toEqual([
    ["app.api.unexpected_failure", { status: null, failureBucket: "network_error", urlPath, method: null }],
  ])
})
