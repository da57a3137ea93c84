import { afterAll, beforeAll, expect, test } from "vitest"
import { type LocalBackend, startBackend } from "./server.ts"
import { MARA } from "./world.ts"

let backend: LocalBackend
beforeAll(async () => {
  backend = await startBackend()
})
afterAll(() => backend.stop())

const ask = async (line: string, body?: string, token = backend.tokenOf(MARA.id)) => {
  const [method = "", path = ""] = line.split(" ")
  const headers = { authorization: `Bearer ${token}`, "content-type": "application/json" }
  const response = await fetch(`${backend.origin}/api/v1${path}`, { method, headers, body: body ?? null })
  return [response.status, await response.json()]
}

test("an endpoint without a handler answers 501, but only to authorized callers", async () => {
  const notServed = { _tag: "EndpointNotServed", group: "e2e", endpoint: "resetUserStateE2E" }
  expect(await ask("POST /e2e/reset-state")).toMatchObject([501, notServed])
  expect(await ask("POST /e2e/reset-state", undefined, "forged")).toMatchObject([401, { _tag: "Unauthorized" }])
})

test("an endpoint whose middleware isn't implemented refuses every request", async () => {
  expect(await ask("POST /voice/agent/messages")).toMatchObject([501, { _tag: "EndpointNotServed" }])
})

test.each([
  ["PUT /threads/nothing/pin", undefined, ["id"]],
  ["GET /threads/nav?limit=0", undefined, ["limit"]],
  ["POST /terms/accept", '{"signerName":1}', ["signerName"]],
  ["POST /terms/accept", "{broken", []],
])("%s with the body %s is refused, and the response names the invalid field", async (line, body, path) => {
  expect(await ask(line, body)).toMatchObject([400, { _tag: "HttpApiDecodeError", issues: [{ path }] }])
})

test("the shared errors keep their status at endpoints that declare an error with any tag", async () => {
  expect(await ask("POST /consent", "{}")).toMatchObject([400, { _tag: "HttpApiDecodeError" }])
  expect(await ask("POST /consent", "{}", "forged")).toMatchObject([401, { _tag: "Unauthorized" }])
})
