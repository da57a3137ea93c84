import { Effect, Schema } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ArtifactLibraryGroup } from "./artifact-library-group.ts"
import { EntryRefString } from "./entry-ref.ts"

const id = "0190c1f2-7c3a-7b21-8d4e-5a6b7c8d9e0f"

test.each([
  [`artifact:${id}`, { type: "artifact", id }],
  [`agenda:${id}`, { type: "agenda", id }],
  ["call_artifact:summary:bot:7", { type: "call_artifact", kind: "summary", callId: "bot:7" }],
])("%s is read and written back", (text, expected) => {
  const ref = Schema.decodeSync(EntryRefString)(text)
  expect([ref, Schema.encodeSync(EntryRefString)(ref)]).toEqual([expected, text])
})

test.each([
  ["artifact", "missing type prefix"],
  [`note:${id}`, "unknown type prefix"],
  ["call_artifact:summary", "missing call artifact kind"],
  ["call_artifact:video:7", "unknown call artifact kind"],
])("%s is refused: %s", (text, reason) => {
  expect(readAs(EntryRefString, text)).toBe(`refused: Invalid entry reference: ${reason}`)
})

test.each(["artifact:7", `agenda:${id}:7`, "call_artifact:summary: "])("the id of %j is refused", (text) => {
  expect(accepts(EntryRefString, text)).toBe(false)
})

test("a reference can be sent in a path whatever characters its call's id contains", async () => {
  const activity = serve(ArtifactLibraryGroup, () => ({
    getLinkActivity: ({ params }) => Effect.succeed({ entry: params.ref, opens: 0, readingNow: 0 }),
  }))
  await connectToLocalBackend({ handlers: [activity] })
  const ref = { type: "call_artifact", kind: "transcript", callId: "a:b/../c?d=%20#e" } as const
  const { entry } = await Effect.runPromise(ApiClient.call(ArtifactLibraryGroup, "getLinkActivity", { path: { ref } }))
  expect(entry).toEqual(ref)
})
