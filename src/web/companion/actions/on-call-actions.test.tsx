// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { describe, expect, test, vi } from "vitest"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { transcriptAskTarget, transcriptLineKey } from "../transcript/transcript-line.ts"
import { askedLineMessageId } from "./asked-line.ts"
import { PILL_PROMPT_TIMEOUT_MS, PromptDispatchRelay } from "./prompt-dispatch-relay.ts"
import { CONVERSATION_UNAVAILABLE_TEXT, QUICK_ACTION_RETRY_TEXT, STILL_CONNECTING_TEXT } from "./quick-actions.ts"
import { type OnCallActionsOptions, useOnCallActions } from "./use-on-call-actions.ts"

const ACTIONS = /on-call-actions/
const META = { elapsedMinutes: 3, agendaItemText: null }
const THREAD_GONE = { status: 404, body: { _tag: "ThreadNotFound", message: "Gone" } }

const onCall = async ({ isSilent = false } = {}) => {
  const main = installMainProcess()
  const backend = await connectToLocalBackend()
  const { call, say, thread } = beginCall(backend.world)
  if (!isSilent) say("Ada", "We run fourteen depots.")
  const onRefreshMessages = vi.fn<() => void>()
  const options = {
    botSessionId: call.id,
    threadId: thread.id,
    messages: [],
    onRefreshMessages,
    captureCardMeta: () => META,
  }
  const app = await renderAppHook(
    (changed: Partial<OnCallActionsOptions>) => useOnCallActions({ ...options, ...changed }),
    {
      backend,
      props: {},
      beside: <PromptDispatchRelay />,
    },
  )
  const request = { sessionId: call.id, threadId: thread.id, presentation: "collapsed", requestId: "r" }
  return {
    ...app,
    call,
    thread,
    onRefreshMessages,
    untilIdle: () => until(() => app.result.current.runningAction === null && !app.result.current.isAsking),
    pressPill: (prompt: string) => main.push(IpcChannel.PromptDispatch, { ...request, prompt }),
    pillResults: () => main.sentOn(IpcChannel.PromptResult),
  }
}

describe("in a thread", () => {
  test("an action runs once for two clicks, and its card replaces the placeholder until the message is stored", async () => {
    const { controls, onRefreshMessages, rerender, result, thread, untilIdle } = await onCall()
    const { runQuickAction } = result.current
    expect(await act(async () => [runQuickAction("catch-up"), runQuickAction("catch-up")])).toEqual([true, false])
    expect(result.current.pendingTurns).toMatchObject([
      { id: "pending-card-1", content: "", card: { kind: "catch_up" } },
    ])

    await untilIdle()
    const [turn] = result.current.pendingTurns
    expect(turn).toMatchObject({ id: "pending-card-1", content: thread.messages[0]!.content })
    expect(result.current.promptCardMeta.get(turn!.card!.cardId)).toBe(META)
    expect([controls.requestsTo(ACTIONS).length, onRefreshMessages.mock.calls.length]).toEqual([1, 1])
    rerender({ messages: thread.messages })
    expect(result.current.pendingTurns).toEqual([])
  })

  test("a card whose message arrived before the answer isn't shown twice", async () => {
    const { rerender, result, thread, untilIdle, world } = await onCall()
    world.on("messages", () => rerender({ messages: [...thread.messages] }))
    act(() => void result.current.runQuickAction("what-next"))
    await untilIdle()
    expect([thread.messages.length, result.current.pendingTurns]).toEqual([1, []])
  })

  test("a placeholder stays while live suggestions and other cards arrive, until the message of its own card", async () => {
    const { rerender, result, untilIdle } = await onCall()
    act(() => void result.current.runQuickAction("what-next"))
    const messages: Array<OnCallActionsOptions["messages"][number]> = []
    const turnsAfter = (action: { readonly type: string; readonly cardKind?: string }) => {
      messages.push({ id: `m${messages.length}`, role: "assistant", content: "Offer a year.", actions: [action] })
      rerender({ messages: [...messages] })
      return result.current.pendingTurns.length
    }
    const card = { type: "meeting_companion_card", cardKind: "next_move" }
    const arriving = [{ type: "live_call_suggestion" }, { ...card, cardKind: "catch_up" }, card]
    expect(arriving.map(turnsAfter)).toEqual([1, 1, 0])
    await untilIdle()
  })

  test.each([
    [true, []],
    [false, [{ content: expect.stringContaining("haven't heard anything") }]],
  ])("an answer without a card that the caller takes (%s) or leaves to the thread", async (isTaken, turns) => {
    const { result, untilIdle } = await onCall({ isSilent: true })
    act(() => void result.current.runQuickAction("catch-up", (_, reason) => isTaken && reason === "no_transcript"))
    await untilIdle()
    expect(result.current.pendingTurns).toMatchObject(turns)
  })

  test.each([
    [THREAD_GONE, CONVERSATION_UNAVAILABLE_TEXT],
    [{ status: 502 }, QUICK_ACTION_RETRY_TEXT],
  ])("a failure (%j) removes the placeholder and says %j", async (refuse, text) => {
    const { controls, result, untilIdle } = await onCall()
    controls.addFault({ path: ACTIONS, refuse })
    act(() => void result.current.runQuickAction("catch-up"))
    await untilIdle()
    await until(() => toastText()?.includes(text))
    expect(result.current.pendingTurns).toEqual([])
  })

  test("an answer for the thread that was left doesn't show in the next", async () => {
    const { onRefreshMessages, rerender, result, thread } = await onCall()
    const { beginNotice } = result.current
    act(() => void result.current.runQuickAction("what-next"))
    rerender({ threadId: "another" })
    act(() => beginNotice()("Too late"))
    await until(() => thread.messages.length === 1)
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
    expect(result.current).toMatchObject({ pendingTurns: [], runningAction: null })
    expect(onRefreshMessages).not.toHaveBeenCalled()
  })

  test("the pill's prompts work after a user has left the thread during an answer", async () => {
    const { controls, pillResults, pressPill, rerender, result, thread } = await onCall()
    const release = controls.hold({ path: ACTIONS })
    act(() => void result.current.runQuickAction("what-next"))
    rerender({ threadId: "another" })
    release()
    await until(() => thread.messages.length === 1)
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
    await pressPill("recap")
    await until(() => pillResults().length > 0)
    expect(pillResults()).toMatchObject([{ outcome: "answered" }])
  })

  test("an action can be asked for again by a user who has left the thread during the first one", async () => {
    const { controls, pillResults, pressPill, rerender, result, thread, untilIdle } = await onCall()
    const releases = [controls.hold({ path: ACTIONS })]
    act(() => void result.current.runQuickAction("what-next"))
    await until(() => controls.requestsTo(ACTIONS).length === 1)
    rerender({ threadId: "another" })
    rerender({})
    releases.push(controls.hold({ path: ACTIONS }))
    expect(await act(async () => result.current.runQuickAction("what-next"))).toBe(true)
    await until(() => controls.requestsTo(ACTIONS).length === 2)

    releases[0]!()
    await until(() => thread.messages.length === 1)
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
    await pressPill("recap")
    expect(pillResults()).toMatchObject([{ outcome: "failed" }])
    releases[1]!()
    await untilIdle()
    expect(thread.messages).toHaveLength(2)
  })

  test("without a call session nothing is sent", async () => {
    const { rerender, result } = await onCall()
    rerender({ botSessionId: null })
    expect(await act(async () => result.current.runQuickAction("catch-up"))).toBe(false)
    expect(result.current.pendingTurns).toMatchObject([{ id: "pending-notice-1", content: STILL_CONNECTING_TEXT }])
  })

  test("a line that was asked about leads to its answer, until the next call", async () => {
    const { call, rerender, result, thread, untilIdle } = await onCall()
    const line = transcriptAskTarget(call.transcript[0]!)
    act(() => result.current.messageOrvo(line))
    expect(result.current.askingLineKey).toBe(transcriptLineKey(line))
    await untilIdle()
    rerender({ botSessionId: null })
    const [question, answer] = thread.messages
    expect([...result.current.messagedLineKeys]).toEqual([transcriptLineKey(line)])
    expect(askedLineMessageId(line, result.current.messagedLineMessageIds, thread.messages)).toBe(answer!.id)

    rerender({ botSessionId: "next" })
    expect(result.current.messagedLineKeys.size).toBe(0)
    expect(askedLineMessageId(line, result.current.messagedLineMessageIds, thread.messages)).toBe(question!.id)
  })
})

describe("from the pill", () => {
  test("a prompt is answered to the pill, and shows in a thread that is opened meanwhile", async () => {
    const { controls, pillResults, pressPill, rerender, result, thread, untilIdle } = await onCall()
    const release = controls.hold({ path: ACTIONS })
    rerender({ threadId: "another" })
    await pressPill("coaching")
    expect(result.current.pendingTurns).toEqual([])
    rerender({})
    expect(result.current).toMatchObject({
      runningAction: "what-next",
      pendingTurns: [{ content: "", card: { kind: "next_move" } }],
    })

    release()
    await untilIdle()
    const body = thread.messages[0]!.content
    expect(result.current.pendingTurns).toMatchObject([{ content: body }])
    expect(pillResults()).toEqual([
      { requestId: "r", prompt: "coaching", outcome: "answered", body, threadId: thread.id, failureKind: null },
    ])
  })

  test("an answer from the last call leaves the action that runs in the next one alone", async () => {
    const { controls, pressPill, rerender, result, thread, untilIdle } = await onCall()
    const releases = [controls.hold({ path: ACTIONS })]
    await pressPill("recap")
    await until(() => controls.requestsTo(ACTIONS).length === 1)
    rerender({ botSessionId: "next" })
    rerender({})
    releases.push(controls.hold({ path: ACTIONS }))
    act(() => void result.current.runQuickAction("what-next"))
    const { pendingTurns } = result.current
    releases[0]!()
    await until(() => thread.messages.length === 1)
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
    expect(result.current).toMatchObject({ runningAction: "what-next", pendingTurns })
    releases[1]!()
    await untilIdle()
    expect(thread.messages).toHaveLength(2)
  })

  test("a prompt is refused while the thread is busy, and fails for good when the thread is gone", async () => {
    const events = recordAnalytics()
    const { controls, pillResults, pressPill, result, untilIdle } = await onCall()
    act(() => void result.current.runQuickAction("catch-up"))
    await pressPill("recap")
    expect(events.at(-1)).toEqual(["desktop.pill.prompt.refused", { prompt: "recap", reason: "thread_busy" }])
    await untilIdle()

    controls.addFault({ path: ACTIONS, refuse: THREAD_GONE })
    await pressPill("recap")
    await untilIdle()
    const failed = { outcome: "failed", body: "", threadId: null }
    expect(pillResults()).toMatchObject([
      { ...failed, failureKind: "transient" },
      { ...failed, failureKind: "permanent" },
    ])
  })

  test("a prompt without an answer frees the thread after 90 s, and its late answer isn't reported", async () => {
    const { controls, pillResults, pressPill, result, thread, world } = await onCall()
    const pass = stopClock()
    world.companion.switches.actionMs = PILL_PROMPT_TIMEOUT_MS + 5000
    await pressPill("recap")
    await until(() => controls.requestsTo(ACTIONS).length === 1)
    await pass(PILL_PROMPT_TIMEOUT_MS)
    expect(result.current).toMatchObject({ runningAction: null, pendingTurns: [] })

    await pass(5000)
    await until(() => thread.messages.length === 1)
    vi.useRealTimers()
    await act(() => new Promise((resolve) => setTimeout(resolve, 50)))
    expect([pillResults(), result.current.pendingTurns]).toEqual([[], []])
  })
})
