import { expect, test } from "vitest"
import {
  validateDiscoverSearch,
  validateHomeSearch,
  validateLibrarySearch,
  validatePageSearch,
  validateSettingsSearch,
  validateThreadSearch,
} from "./route-searches.ts"

const REQUEST = "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01"

test.each<[(raw: Record<string, unknown>) => object, Record<string, unknown>, object]>([
  [validatePageSearch, { page: "3" }, { page: 3 }],
  [validatePageSearch, { page: 3 }, { page: 3 }],
  [validatePageSearch, { page: "0" }, {}],
  [validatePageSearch, { page: "1e2" }, {}],
  [validateSettingsSearch, { tab: "orvo-mcp", request: REQUEST }, { tab: "assistants", request: REQUEST }],
  [validateSettingsSearch, { tab: "skills", connector: "Slack", closeTo: "back" }, { tab: "skills" }],
  [validateSettingsSearch, { tab: "constructor", request: REQUEST.toUpperCase() }, {}],
  [validateHomeSearch, { welcome: '"1"' }, { welcome: "1" }],
  [validateDiscoverSearch, { thread: "t" }, { thread: "t" }],
  [validateDiscoverSearch, { welcome: "2", thread: "t" }, {}],
  [validateThreadSearch, { autoInitiate: "true", startVoice: "1", tab: "x" }, { autoInitiate: true, tab: "x" }],
  [validateLibrarySearch, { search: "q", type: "agenda", tab: "yours" }, { search: "q", type: "agenda", tab: "yours" }],
  [validateLibrarySearch, { search: "", type: "poem", tab: "all" }, {}],
])("%$: %o reads %j as %j", (validate, raw, expected) => {
  expect({ ...raw, ...validate(raw) }).toEqual(expected)
})

test("a first message in the URL is truncated to the backend's limit", () => {
  expect(validateThreadSearch({ initialMessage: "a".repeat(50_001) }).initialMessage).toHaveLength(50_000)
})
