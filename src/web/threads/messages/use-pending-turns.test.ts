// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react"
import { expect, test } from "vitest"
import type { DisplayMessage } from "./display-message.ts"
import { usePendingTurns } from "./use-pending-turns.ts"

/**
 * The same default text for all, so a pending "yes" repeats one that is already stored.
 */
const user = (id: string, content = "yes"): DisplayMessage => ({ id, role: "user", content })
const reply = (id: string, content = "Done"): DisplayMessage => ({ id, role: "assistant", content })

/**
 * The baseline for each pending turn is thus one.
 */
const BEFORE = [user("u1"), reply("a1")]
const [PENDING_USER, PENDING_REPLY] = [user("pending-1"), reply("pending-assistant-1")]

const withBothPending = () => {
  const view = renderHook(usePendingTurns, { initialProps: [] as Array<DisplayMessage> })
  // Taken before the messages arrive, as a callback of a running turn would.
  const { setPendingAssistant, setPendingUser } = view.result.current
  // The setters must compare with these messages, not with the empty list they were taken from.
  view.rerender(BEFORE)
  // The reply is set first, yet `pendingTurns` lists the user's turn first.
  act(() => {
    setPendingAssistant(PENDING_REPLY)
    setPendingUser(PENDING_USER)
  })
  return view
}

// The older page brings a second "yes" with an unseen id, but it stands before "u1" and is cut
// off. In the last case "u1" is gone, so the whole list is searched; the count of "yes" is still
// one, and only the new id shows that the turn is stored.
test.each([
  ["the same messages", [...BEFORE], [PENDING_USER, PENDING_REPLY]],
  ["another user message", [...BEFORE, user("u2", "no")], [PENDING_USER, PENDING_REPLY]],
  ["an older page", [user("u0"), reply("a0"), ...BEFORE], [PENDING_USER, PENDING_REPLY]],
  ["the user's turn", [...BEFORE, user("u2")], [PENDING_REPLY]],
  ["a reply with other words", [...BEFORE, reply("a2", "Sent")], [PENDING_USER]],
  ["both turns in place of the older ones", [user("u2"), reply("a2")], []],
])("what stays pending after a reload with %s", (_name, messages, pending) => {
  const { rerender, result } = withBothPending()
  rerender(messages)
  expect(result.current.pendingTurns).toEqual(pending)
  // A settled turn must not come back when the messages that settled it disappear.
  rerender(BEFORE)
  expect(result.current.pendingTurns).toEqual(pending)
})

test("a new turn replaces the pending one of its role, and clearing removes both", () => {
  const { result } = withBothPending()
  act(() => result.current.setPendingUser(user("pending-2", "no")))
  expect(result.current.pendingTurns.map(({ id }) => id)).toEqual(["pending-2", "pending-assistant-1"])
  act(result.current.clearPending)
  expect(result.current.pendingTurns).toEqual([])
})
