import { expect, test } from "vitest"
import { member } from "../team.fixture.ts"
import { type MemberTableRow, pageOfRows, searchMemberRows, sortMemberRows, toMemberRows } from "./member-rows.ts"

const invitation = { invitation: "", actions: null }
const ROWS = toMemberRows(
  [
    member({ userId: "zed", displayName: "Zed", email: "boss@x.example", status: "removed", role: "admin" }),
    member({ userId: "emile", displayName: "émile" }),
    member({}),
  ],
  [
    { ...invitation, key: "old", email: "Fay@x.example", status: "not-accepted", sentAt: "2026-01-01" },
    { ...invitation, key: "new", email: "abe@x.example", status: "invited", sentAt: "2026-02-01" },
  ],
)

const keysOf = (rows: ReadonlyArray<MemberTableRow>) => rows.map(({ key }) => key).join(" ")

test.each([
  ["member", "ascending", "new emile old unknown-2 zed"],
  ["status", "ascending", "emile unknown-2 new old zed"],
  ["role", "ascending", "zed emile unknown-2 old new"],
  ["role", "descending", "emile unknown-2 zed old new"],
  ["invitation", "descending", "new old zed emile unknown-2"],
  ["lastLogin", "descending", "zed emile unknown-2 old new"],
] as const)("sorting by %s, %s", (column, direction, keys) => {
  expect(keysOf(sortMemberRows(ROWS, { column, direction }))).toBe(keys)
})

test.each([
  [" BOSS ", "zed"],
  ["fay", "old"],
  ["ÉMI", "emile"],
  ["  ", keysOf(ROWS)],
])("a search for %j finds the members %j", (query, keys) => {
  expect(keysOf(searchMemberRows(ROWS, query))).toBe(keys)
})

test.each([
  [0, 1, { page: 1, pageCount: 1, length: 0 }],
  [25, 2, { page: 1, pageCount: 1, length: 25 }],
  [51, 9, { page: 3, pageCount: 3, length: 1 }],
])("with %i rows, the requested page %i is clamped to the last one", (count, requested, expected) => {
  const { page, pageCount, rows } = pageOfRows(Array(count).fill(ROWS[0]), requested)
  expect({ page, pageCount, length: rows.length }).toEqual(expected)
})
