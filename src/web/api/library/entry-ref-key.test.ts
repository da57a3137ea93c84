import { expect, test } from "vitest"
import {
  encodeLibraryEntryRef,
  memoByLibraryEntryRef,
  parseLibraryEntryRef,
  sameLibraryEntry,
} from "./entry-ref-key.ts"

const SUMMARY = { type: "call_artifact", kind: "summary", callId: "call:1" } as const

test("a key is decoded to its reference, and an invalid one to null", () => {
  expect(parseLibraryEntryRef(encodeLibraryEntryRef(SUMMARY))).toEqual(SUMMARY)
  expect(parseLibraryEntryRef("call_artifact:summary")).toBeNull()
})

test("two records of one entry are the same entry; a call's transcript is a different one", () => {
  const handleOf = memoByLibraryEntryRef(() => Symbol())
  const others = [{ ...SUMMARY }, { ...SUMMARY, kind: "transcript" as const }]
  expect(others.map((other) => sameLibraryEntry(SUMMARY, other))).toEqual([true, false])
  expect(others.map((other) => handleOf(other) === handleOf(SUMMARY))).toEqual([true, false])
})
