/*
 * Tests the data source endpoints through the real client. A scripted server shows what is sent
 * and plays back fixed answers, while a local backend runs a handler to show what arrives.
 */
import { inspect } from "node:util"
import { Effect, Redacted, Stream } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { answer, connectToScript, frames } from "#testing/scripted-server.ts"
import { DataSourcesGroup } from "./data-sources-group.ts"

/**
 * The secret is wrapped in `Redacted`, which hides it when printed, so the tests can check that it
 * is unwrapped only for the request body.
 */
const setCredential = (secret: string) =>
  ApiClient.mutation(
    DataSourcesGroup,
    "setOrganizationCredential",
  )({ path: { provider: "nooks" }, payload: { clientId: "key", clientSecret: Redacted.make(secret) } })

test("an organisation's secret is sent as plain text, and isn't part of the error when it is refused", async () => {
  const { requests } = await connectToScript(answer(200, {}))
  await setCredential("hunter2")
  // The trailing space makes the client refuse the payload before sending, so only the first call
  // appears in `requests`. The catch turns the rejection into a value that can be inspected.
  const refusal: unknown = await setCredential("hunter2 ").catch((error: unknown) => error)
  expect(requests.map(({ body }) => body)).toEqual(['{"clientId":"key","clientSecret":"hunter2"}'])
  expect(refusal).toMatchObject({ _tag: "ParseError" })
  expect(inspect(refusal, { depth: null })).not.toContain("hunter2")
})

test("a tool's name reaches the backend unchanged, up to its maximum length", async () => {
  const names: Array<string> = []
  const handlers = serve(DataSourcesGroup, () => ({
    setToolPolicy: ({ params }) => Effect.sync(() => names.push(params.toolName)).pipe(Effect.as({})),
  }))
  await connectToLocalBackend({ handlers: [handlers] })
  const turnOff = (toolName: string) =>
    ApiClient.mutation(
      DataSourcesGroup,
      "setToolPolicy",
    )({ path: { provider: "drive", toolName }, payload: { policy: "off" } })
  // Eight characters repeated 64 times make 512, the longest name allowed. The slash, the accent
  // and the space would each be damaged in a path without encoding. One more character is refused
  // by the client, so the handler records a single name.
  const longest = "files/é ".repeat(64)
  await turnOff(longest)
  await expect(turnOff(`${longest}x`)).rejects.toMatchObject({ _tag: "ParseError" })
  expect(names).toEqual([longest])
})

test("a change of policies arrives on the stream", async () => {
  const event = { _tag: "tool_policy_changed", userId: "mara", emittedAt: "then", timestamp: "now" }
  // The "$done" frame ends the stream and isn't passed on as an event, so collecting yields just
  // the policy change.
  await connectToScript(answer(200, frames(event, { _tag: "$done" }), { "content-type": "text/event-stream" }))
  expect(
    await Effect.runPromise(Stream.runCollect(ApiClient.stream(DataSourcesGroup, "subscribeDataSourceEvents"))),
  ).toEqual([event])
})
