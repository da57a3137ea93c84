// @vitest-environment happy-dom
import { useRouterState } from "@tanstack/react-router"
import { act } from "@testing-library/react"
import { useLayoutEffect, useMemo } from "react"
import { expect, onTestFinished, test } from "vitest"
import { INSTANT } from "#local/backend/assistant/turns/switches.ts"
import { MARA } from "#local/backend/world.ts"
import { makeDice, seed } from "#testing/dice.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderPage } from "#testing/render-app.tsx"
import { stopClock } from "#testing/time.ts"
import { currentUserSession, makeUserSession, setCurrentUserSession } from "#web/base/auth/user-session.ts"
import { toDisplayMessages } from "#web/threads/messages/display-message.ts"
import { useThread } from "#web/threads/use-thread.ts"
import { readKeptDraft } from "../composer/kept-draft.ts"
import { useDraft } from "../composer/use-draft.ts"
import { installLocks, SEND } from "./conversation.fixture.tsx"
import { type ThreadConversation, useThreadConversation } from "./use-thread-conversation.ts"

let conversation: ThreadConversation | null = null

const Composer = () => {
  useDraft()
  return null
}
const Thread = ({ threadId }: { readonly threadId: string }) => {
  const { isMessagesLoading: messagesLoading, messages: records, refresh: onRefreshMessages } = useThread(threadId)
  const messages = useMemo(() => toDisplayMessages(records), [records])
  const options = { threadId, messages, messagesLoading, onRefreshMessages, checkActiveGeneration: true }
  const shown = useThreadConversation(options)
  useLayoutEffect(() => {
    conversation = shown
    return () => void (conversation = null)
  })
  return <Composer key={threadId} />
}
const Page = () => {
  const [, page, threadId] = useRouterState({ select: ({ location }) => location.pathname }).split("/")
  return page === "threads" && <Thread threadId={threadId!} />
}

test(`every message is in its thread or comes back there, whatever the user and the network do (seed ${seed})`, async () => {
  const dice = makeDice(seed)
  installLocks()
  const { controls, world } = await connectToLocalBackend()
  world.assistant.switches.pace = INSTANT
  const threads = ["One", "Two"].map((title) => world.threads.add({ ownerId: MARA.id, title }))
  const paths = [...threads.map(({ id }) => `/threads/${id}`), "/elsewhere"]
  const advance = stopClock()
  const travel = async (rounds: number) => {
    for (let round = 0; round < rounds; round++) await act(() => new Promise((resolve) => setImmediate(resolve)))
  }
  const open = (at: string) => {
    setCurrentUserSession(makeUserSession(() => {}))
    return renderPage(<Page />, { at })
  }
  onTestFinished(() => setCurrentUserSession(undefined))
  let page = await open(paths[0]!)

  const said = new Map<string, string>()
  const say = () => {
    const text = `Message ${said.size}.`
    act(() => void (conversation?.handleSend(text) && said.set(text, page.address())))
  }
  const releases: Array<() => void> = []
  const reload = async () => {
    window.dispatchEvent(new Event("pagehide"))
    currentUserSession().end()
    page.unmount()
    page = await open(page.address())
  }
  const actions: ReadonlyArray<() => unknown> = [
    ...[say, say, say],
    ...Array.from({ length: 3 }, () => () => page.goTo(paths[dice(3)]!)),
    () => releases.push(controls.hold({ path: SEND, drop: true })),
    () => releases.push(controls.hold({ path: SEND })),
    () => controls.addFault({ path: SEND, refuse: { status: 503 } }),
    () => releases.shift()?.(),
    () => act(() => conversation?.agent.isGenerating && conversation.agent.cancel()),
    () => act(() => conversation?.agent.error && conversation.handleRetry()),
    () => advance(20_000),
    reload,
  ]
  for (let step = 0; step < 25; step++) {
    await actions[dice(actions.length)]!()
    await travel(dice(10))
  }
  controls.clearFaults()
  for (const release of releases) release()
  for (const path of [...paths, ...paths]) {
    await page.goTo(path)
    for (let round = 0; round < 6; round++) await travel(8).then(() => advance(20_000))
  }
  const lost = [...said].filter(([text, path]) => {
    const stored = threads.find(({ id }) => path.endsWith(id))!.messages
    return !readKeptDraft(page.registry, path).text.includes(text) && !stored.some(({ content }) => content === text)
  })
  expect(lost).toEqual([])
})
