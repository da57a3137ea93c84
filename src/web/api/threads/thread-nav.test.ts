import { expect, test } from "vitest"
import { recordConsole } from "#testing/page.ts"
import { readAs } from "../common/decoding.fixture.ts"
import { ThreadNav } from "./thread-nav.ts"

test("a thread or pin that can't be read doesn't take the sidebar's others away", () => {
  const warnings = recordConsole("warn")
  const recent = { id: "t1", title: "Plan", unread: false, lastMessageAt: "2026-01-05T10:00:00Z" }
  const pin = { ...recent, kind: "thread", pinnedAt: recent.lastMessageAt }
  expect(
    readAs(ThreadNav, {
      pinned: [{ ...pin, kind: "newer" }, pin],
      recents: [{ ...recent, title: null }, recent],
      nextCursor: null,
    }),
  ).toMatchObject({ pinned: [{ id: "t1" }], recents: [{ id: "t1" }] })
  expect(warnings).toHaveLength(2)
})
