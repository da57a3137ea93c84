// @vitest-environment happy-dom
import { Effect } from "effect"
import { expect, test } from "vitest"
import { answer, connectToScript, type Script } from "#testing/scripted-server.ts"
import { ThreadsGroup } from "../threads/threads-group.ts"
import { ApiClient } from "./api-client.ts"

const getThread = ApiClient.call(ThreadsGroup, "getThread", { path: { id: "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01" } })

// Hashing the window either throws a TypeError in one of its getters or never ends.
test.each<[string, Script]>([
  ["another JSON body", answer(404, {})],
  ["broken JSON", answer(404, "{", { "content-type": "application/json" })],
])("a declared error status with %s is a ParseError in a simulated page too", async (_, script) => {
  await connectToScript(script)
  expect(await Effect.runPromise(Effect.flip(getThread))).toMatchObject({ _tag: "ParseError" })
})
