import { Option } from "effect"
import { AsyncResult } from "effect/reactivity"
import { expect, test } from "vitest"
import { toRead } from "#web/api/hooks/read.ts"
import { resultToConnection } from "./read-states.ts"

const waiting = { waiting: true }
const previous = Option.some(AsyncResult.success<string, string>("on"))

test.each<[string, AsyncResult.AsyncResult<string, string>, boolean, string]>([
  ["not yet read", AsyncResult.initial(), true, "loading"],
  ["read again", AsyncResult.success("on", waiting), false, "ON"],
  ["failed", AsyncResult.fail("no"), false, "unavailable"],
  ["tried again after a failure", AsyncResult.fail("no", waiting), true, "loading"],
  ["failed, with an older value", AsyncResult.failWithPrevious("no", { previous }), false, "ON"],
])("%s", (_name, result, showsSpinner, connection) => {
  expect(toRead(result).isLoading).toBe(showsSpinner)
  expect(resultToConnection(toRead(result), (value) => value.toUpperCase())).toBe(connection)
})
