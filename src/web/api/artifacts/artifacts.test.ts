/*
 * Checks the limits of artifact names, the tolerance for unknown source types, and the passage of
 * an id list through a query. The first two decode values directly against the schemas. The last
 * goes through the client and a local backend, because the form of the list in the URL is what
 * matters there.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { ApiClient } from "../client/api-client.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { accepts, readAs } from "../common/decoding.fixture.ts"
import { ArtifactName, WorkspaceArtifactItem } from "./artifact.ts"
import { ArtifactsGroup } from "./artifacts-group.ts"

test("a name has at most 500 characters, all of them visible", () => {
  // Tests both sides of the limit: 500 letters pass, 501 fail.
  expect([500, 501].map((length) => accepts(ArtifactName, "n".repeat(length)))).toEqual([true, false])
  for (const name of ["two\nlines", "hid\u200Bden"]) {
    expect(readAs(ArtifactName, name)).toContain("must not contain control, zero-width, bidi, or line-break characters")
  }
})

test("a source type that this client doesn't know passes unchanged", () => {
  const item = {
    id: "1",
    kind: "document",
    label: null,
    sourceType: "podcast",
    originThreadId: null,
    originThreadTitle: null,
    createdAt: "",
  }
  expect(readAs(WorkspaceArtifactItem, item)).toEqual(item)
})

// No ids, one id and two ids take different forms in a query: an absent parameter, a single value
// and a repeated one. Each has to decode to an array.
test.each([0, 1, 2])("a list of %i ids arrives as that list", async (length) => {
  const cards = serve(ArtifactsGroup, () => ({
    resolveCards: ({ query }) =>
      Effect.succeed(query.ids.map((id) => ({ state: "deleted" as const, id, label: "", deletedAt: "" }))),
  }))
  await connectToLocalBackend({ handlers: [cards] })
  const ids = Array.from({ length }, () => crypto.randomUUID())
  const resolved = await Effect.runPromise(ApiClient.call(ArtifactsGroup, "resolveCards", { urlParams: { ids } }))
  // `toMatchObject` also compares the lengths of arrays, so for no ids the answer must be empty.
  expect(resolved).toMatchObject(ids.map((id) => ({ id })))
})
