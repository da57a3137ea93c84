// @vitest-environment happy-dom
import { Schema } from "effect"
import { AtomRegistry } from "effect/reactivity"
import { afterEach, expect, test } from "vitest"
import {
  claimUserStorage,
  followStorageOwner,
  forgetUserStorage,
  NOBODY,
  persistedAtom,
  storedValue,
} from "./persisted-atom.ts"

afterEach(() => [localStorage, sessionStorage].forEach((storage) => storage.clear()))

test.each([
  [null, 5],
  ["{", 5],
  ['"7"', 5],
  ["7", 7],
])("the stored text %s reads as %s", (text, value) => {
  if (text !== null) localStorage.setItem("count", text)
  const count = persistedAtom({ key: "count", schema: Schema.fromJsonString(Schema.Finite), defaultValue: 5 })
  expect(AtomRegistry.make().get(count)).toBe(value)
})

test("ending a session removes that user's values and keeps the others", () => {
  const schema = Schema.String
  storedValue({ key: "draft", schema, perUser: true }).write("Hello")
  storedValue({ key: "step", schema, perUser: true, area: "session" }).write("calendar")
  storedValue({ key: "theme", schema }).write("light")
  forgetUserStorage()
  expect([Object.keys(localStorage), Object.keys(sessionStorage)]).toEqual([["theme"], []])
})

test("a tab that is loaded after a sign-out in another one forgets the user's values", () => {
  claimUserStorage("Mara")
  const draft = storedValue({ key: "draft", schema: Schema.String, perUser: true, area: "session" })
  draft.write("Hello")
  const load = () => {
    followStorageOwner(() => {})()
    return draft.read()
  }
  const before = load()
  localStorage.setItem("orvo.storage-owner", NOBODY)
  expect([before, load()]).toEqual(["Hello", null])
})
