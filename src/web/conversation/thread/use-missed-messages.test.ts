// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { renderPageHook } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { useAppendThreadEvent } from "#web/threads/events/thread-event-log.ts"
import { MISSED_MESSAGE_DELAY_MS, useMissedMessages } from "./use-missed-messages.ts"

const NOON = "2026-03-10T12:00:00.000Z"

test.each([
  ["is missing", "open", [], 1],
  ["has arrived", "open", [{ createdAt: NOON }], 0],
  ["is another thread's", "other", [], 0],
])("a message that %s", async (_, threadId, messages, expectedReads) => {
  const advance = stopClock()
  const onRefreshMessages = vi.fn<() => void>()
  const { result } = await renderPageHook(() => {
    useMissedMessages({ threadId: "open", messages, isGenerating: false, onRefreshMessages })
    return useAppendThreadEvent()
  })
  act(() => result.current({ type: "thread_activity", threadId, lastMessageAt: NOON, fromOrvo: true }))
  expect(onRefreshMessages).not.toHaveBeenCalled()
  await advance(MISSED_MESSAGE_DELAY_MS)
  expect(onRefreshMessages).toHaveBeenCalledTimes(expectedReads)
})
