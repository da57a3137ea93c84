import { act } from "@testing-library/react"
import { StrictMode, useLayoutEffect, useMemo } from "react"
import { locks } from "node:worker_threads"
import { onTestFinished, vi } from "vitest"
import { INSTANT, type TurnPlan } from "#local/backend/assistant/turns/switches.ts"
import { MARA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { type PageOptions, renderPage } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { toDisplayMessages } from "#web/threads/messages/display-message.ts"
import { useThread } from "#web/threads/use-thread.ts"
import { useStreamedContent } from "./agent-display.ts"
import {
  type ThreadConversation,
  type ThreadConversationOptions,
  useThreadConversation,
} from "./use-thread-conversation.ts"

export const REPLY = "One two three four five six."
export const FIRST_HALF = "One two three"

export const SEND = "/api/v1/agent/messages"
export const CANCEL = "/api/v1/agent/cancel"
export const REPLAY = /\/generation$/
export const ACTIVE = /\/active-generation$/

/** The tests' page has no locks. */
export const installLocks = (): void => {
  const getter = vi.spyOn(navigator, "locks", "get").mockReturnValue(locks as LockManager)
  onTestFinished(() => getter.mockRestore())
}

type ScreenOptions = Partial<ThreadConversationOptions>

/** Lets requests travel and the backend's instant turns run, while the clock stands still. */
export const eventually = (isDone: () => unknown) =>
  until(() => {
    act(() => void vi.advanceTimersByTime(0))
    return isDone()
  })

/** A thread screen reduced to its hooks, with the reply text in a component of its own. */
const openScreen = async (threadId: string, options: ScreenOptions, page: PageOptions) => {
  const seen = { renders: 0, texts: [] as Array<string>, text: "", isLoading: true, refresh: () => {} }
  const screen = seen as typeof seen & ThreadConversation
  const Reply = ({ agent }: Pick<ThreadConversation, "agent">) => {
    const text = useStreamedContent(agent.streamedContent)
    useLayoutEffect(() => {
      seen.text = text
      seen.texts.push(text)
    }, [text])
    return null
  }
  const Screen = (props: ScreenOptions & { readonly threadId: string }) => {
    const { isMessagesLoading, messages: records, refresh } = useThread(props.threadId)
    const messages = useMemo(() => toDisplayMessages(records), [records])
    const conversation = useThreadConversation({
      messages,
      onRefreshMessages: refresh,
      messagesLoading: isMessagesLoading,
      hasPersistedHistory: messages.length > 0,
      ...props,
    })
    useLayoutEffect(() => {
      Object.assign(seen, conversation, { refresh, isLoading: isMessagesLoading, renders: seen.renders + 1 })
    })
    return <Reply agent={conversation.agent} />
  }
  const view = (props: ScreenOptions) => (
    <StrictMode>
      <Screen threadId={threadId} {...props} />
    </StrictMode>
  )
  const { address, registry, rerender, unmount } = await renderPage(view(options), page)
  await eventually(() => !seen.isLoading)

  /** A pending message is marked with a star. */
  const shown = () => screen.displayMessages.map(({ content, id }) => (id.startsWith("pending-") ? "*" : "") + content)
  return Object.assign(screen, {
    address,
    registry,
    unmount,
    shown,
    update: (props: ScreenOptions) => rerender(view(props)),
    say: (...turn: Parameters<ThreadConversation["handleSend"]>) => {
      let wasTaken = false
      act(() => void (wasTaken = screen.handleSend(...turn)))
      return wasTaken
    },
    /** Waits until the turn is over and the screen shows exactly these messages. */
    settlesOn: (...contents: ReadonlyArray<string>) =>
      eventually(() => !screen.agent.isGenerating && shown().join("|") === contents.join("|")).catch(() => {
        throw new Error(`Shown: ${JSON.stringify({ messages: shown(), ...screen.agent })}`)
      }),
  })
}

/** A local backend with an empty thread, under a stopped clock. */
export const conversationWorld = async () => {
  const backend = await connectToLocalBackend()
  const { controls, world } = backend
  const { switches } = world.assistant
  switches.pace = INSTANT
  const thread = world.threads.add({ ownerId: MARA.id, title: "A thread" })
  const advance = stopClock()
  /** Moves the clock in steps until something has happened, and lets requests travel after each. */
  const passTime = async (stepMs: number, isDone: () => unknown) => {
    for (let steps = 0; !isDone(); steps++) {
      if (steps === 500) throw new Error(`Never came true: ${isDone}`)
      await advance(stepMs)
      for (let round = 0; round < 10; round++) await act(() => new Promise((resolve) => setImmediate(resolve)))
    }
  }
  return {
    backend,
    controls,
    world,
    switches,
    thread,
    advance,
    passTime,
    tracked: recordAnalytics(),
    plan: (plan: TurnPlan = {}) => switches.planNextTurn({ reply: { text: REPLY }, ...plan }),
    bodiesOf: (path: string) => controls.requestsTo(path).map(({ body }) => JSON.parse(body) as object),
    open: (options: ScreenOptions = {}, page: PageOptions = {}) => openScreen(thread.id, options, page),
  }
}
