/*
 * Sends a request over HTTP to a local backend and checks the query that the full-text handler
 * receives after decoding.
 */
import { Effect } from "effect"
import { expect, test } from "vitest"
import { serve } from "#local/backend/serving.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { FulltextSearchGroup } from "./fulltext-search-group.ts"

test("a search with only a text uses the defaults", async () => {
  const queries: Array<unknown> = []
  const search = serve(FulltextSearchGroup, () => ({
    // `push` returns the new length, so one expression records the query and supplies a numeric
    // total.
    searchFulltext: ({ query }) => Effect.sync(() => ({ items: [], total: queries.push(query) })),
  }))
  const backend = await connectToLocalBackend({ handlers: [search] })
  const headers = { authorization: `Bearer ${backend.tokenOf(MARA.id)}` }
  await fetch(`${backend.origin}/api/v1/search/fulltext?query=pilot`, { headers })
  // The URL holds only the text; the other three values come from schema defaults.
  expect(queries).toEqual([{ query: "pilot", matchMode: "terms", fuzzy: "false", topN: 10 }])
})
