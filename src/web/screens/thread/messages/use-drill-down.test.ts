// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { CONVERSATION_UNAVAILABLE_TEXT, QUICK_ACTION_RETRY_TEXT } from "#web/companion/actions/quick-actions.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { useDrillDown } from "./use-drill-down.ts"

const DRILL_DOWN = /drill-down/

/** A call in which the assistant has put a card about an objection into the thread. */
const openCard = async () => {
  const backend = await connectToLocalBackend()
  const { call, say, thread } = beginCall(backend.world)
  say("Ada", "It costs more than we thought.")
  const { origin, tokenOf } = backend
  await fetch(`${origin}/api/v1/on-call-actions/what-next`, {
    method: "POST",
    headers: { authorization: `Bearer ${tokenOf(call.ownerId)}`, "content-type": "application/json" },
    body: JSON.stringify({ botSessionId: call.id, threadId: thread.id }),
  })
  const action = thread.messages[0]!.actions![0]!
  if (action.type !== "meeting_companion_card") throw new Error("No card")

  const [onRefreshMessages, onCancelGeneration] = [vi.fn<() => void>(), vi.fn<() => void>()]
  const stored = () => [...thread.messages] as ReadonlyArray<DisplayMessage>
  const options = { threadId: thread.id, messages: stored(), onRefreshMessages, onCancelGeneration }
  const app = await renderAppHook((changed: Partial<typeof options>) => useDrillDown({ ...options, ...changed }), {
    backend,
    props: {},
  })
  return {
    ...app,
    thread,
    stored,
    onRefreshMessages,
    onCancelGeneration,
    drillDown: () => act(() => app.result.current.onPromptCardDrillDown(action)),
  }
}

test("a longer answer streams in once for two clicks, and stays until the stored one takes its place; a second one shows, too", async () => {
  const { controls, drillDown, onRefreshMessages, rerender, result, stored, thread, world } = await openCard()
  world.companion.switches.tokenMs = 5
  drillDown()
  drillDown()
  const { onPromptCardDrillDown } = result.current
  expect(result.current).toMatchObject({
    drillDownMessage: { id: "pending-drill-down-1", content: "", actions: [{ cardKind: "drill_down" }] },
    streamingCardMessageId: null,
    isDrillDownInProgress: true,
  })
  await until(() => result.current.streamingCardMessageId === "pending-drill-down-1")
  await until(() => !result.current.isDrillDownInProgress)

  expect([controls.requestsTo(DRILL_DOWN).length, onRefreshMessages.mock.calls.length]).toEqual([1, 1])
  expect(result.current.drillDownMessage).toMatchObject({
    id: "pending-drill-down-1",
    content: thread.messages[1]!.content,
  })
  expect([
    result.current.streamingCardMessageId,
    result.current.onPromptCardDrillDown === onPromptCardDrillDown,
  ]).toEqual([null, true])
  rerender({ messages: stored() })
  expect(result.current.drillDownMessage).toBeNull()
  drillDown()
  expect(result.current.drillDownMessage).toMatchObject({ id: "pending-drill-down-2", content: "" })
})

test("the streamed answer gives way to its stored message, which can arrive before the stream's last events", async () => {
  const { drillDown, rerender, result, stored, world } = await openCard()
  world.companion.switches.tokenMs = 50
  drillDown()
  await until(() => result.current.streamingCardMessageId !== null)
  const { drillDownMessage: streamed, isDrillDownInProgress } = result.current
  rerender({ messages: [...stored(), { ...streamed!, id: "suggestion", actions: [] }] })
  expect(result.current.drillDownMessage).toMatchObject({ id: streamed!.id })
  rerender({
    messages: [...stored(), { ...streamed!, id: "stored", content: `${streamed!.content} and all the rest` }],
  })
  expect([isDrillDownInProgress, result.current.drillDownMessage]).toEqual([true, null])
})

test.each(["a cancel", "another thread"])("%s ends the answer, which isn't stored", async (what) => {
  const { drillDown, onCancelGeneration, rerender, result, thread, world } = await openCard()
  world.companion.switches.tokenMs = 5
  drillDown()
  await until(() => result.current.streamingCardMessageId !== null)
  if (what === "a cancel") act(result.current.onCancelDrillDownStream)
  else rerender({ threadId: "another" })
  expect(result.current).toMatchObject({ drillDownMessage: null, isDrillDownInProgress: false })
  await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
  expect([thread.messages.length, result.current.drillDownMessage]).toEqual([1, null])
  expect(onCancelGeneration).toHaveBeenCalledTimes(what === "a cancel" ? 1 : 0)
})

test.each([
  ["that fails", QUICK_ACTION_RETRY_TEXT],
  ["in a thread that is gone", CONVERSATION_UNAVAILABLE_TEXT],
])("an answer %s says %j", async (how, text) => {
  const { controls, drillDown, result, thread, world } = await openCard()
  if (how === "that fails") controls.addFault({ path: DRILL_DOWN, refuse: { status: 502 } })
  else world.threads.remove(thread)
  drillDown()
  await until(() => toastText() === text)
  expect(result.current).toMatchObject({ drillDownMessage: null, isDrillDownInProgress: false })
})
