// @vitest-environment happy-dom
import { useSearch } from "@tanstack/react-router"
import { act, fireEvent, screen, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA, SUNNIVA } from "#local/backend/world.ts"
import { recordAnalytics } from "#testing/analytics.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { type AppOptions, renderApp, renderAppHook } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { currentUserAtom } from "#web/account/current-user.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { carriedSkillAtom, trySkillNavState } from "#web/skills/carried-skill.ts"
import { invocableSkillsQuery } from "#web/skills/data/skill-queries.ts"
import { threadNavQuery } from "#web/threads/thread-queries.ts"
import { click, findAll, input, press, write } from "../composer/composer.fixture.tsx"
import "../composer/skills/composer-skills.tsx"
import { NewThreadPage } from "./new-thread-page.tsx"
import { useStartThread } from "./use-start-thread.ts"

const Screen = () => <NewThreadPage {...(useSearch({ strict: false }) as object)} />
const renderNewThread = (options: AppOptions = {}) =>
  renderApp(null, { at: "/newthread", routes: { "/newthread": <Screen /> }, ...options })

test("a quick prompt starts a thread in the page's workspace, and replaces the history entry", async () => {
  const events = recordAnalytics()
  const backend = await connectToLocalBackend()
  const workspaceId = backend.world.workspaces.all.find(({ ownerId }) => ownerId === MARA.id)!.id
  const { address, history, world } = await renderNewThread({ backend, at: `/newthread?workspaceId=${workspaceId}` })
  await findAll("group", "Quick prompts")
  await click("Use prompt: Catch me up on today")
  await until(() => address().startsWith("/workspaces"))

  const thread = world.threads.all.find(({ id }) => address() === `/workspaces/${workspaceId}/threads/${id}`)!
  expect([thread.workspaceId, thread.messages[0]?.content]).toEqual([workspaceId, "Catch me up on today"])
  expect(history.length).toBe(1)
  expect(events).toEqual([["quick_prompt.selected", { key: "catch_up_today", surface: "new_thread", state: "none" }]])
})

test("a second start is refused while the first runs, and a user who has left isn't taken to the thread", async () => {
  const { address, controls, result, unmount } = await renderAppHook(() => useStartThread())
  const answer = controls.hold({ method: "POST", path: "/api/v1/threads" })
  const { handleSend } = result.current
  const [first, second] = await act(async () => [handleSend("One"), handleSend("Two")])
  unmount()
  answer()
  expect([await first, await second, address()]).toEqual([true, false, "/"])
  expect(controls.requestsTo("/api/v1/threads")).toHaveLength(1)
})

test("the page starts one thread after another, also if the user left before the last one was created", async () => {
  const { address, controls, goTo, world } = await renderNewThread()
  const before = world.threads.all.length
  const send = async (text: string) => {
    await findAll("textbox")
    await until(() => !input().disabled)
    write(text)
    press("Enter")
  }
  await findAll("textbox")
  const files = [new File(["x"], "seats.png", { type: "image/png" })]
  fireEvent.paste(input(), { clipboardData: { files, items: [], getData: () => "" } })
  await screen.findByLabelText("Ready")
  await send("One")
  await until(() => address().startsWith("/threads/"))

  await goTo("/newthread")
  await findAll("textbox")
  expect(screen.queryByLabelText("Ready")).toBeNull()
  const answer = controls.hold({ method: "POST", path: "/api/v1/threads" })
  await send("Two")
  await goTo("/elsewhere")
  answer()
  await goTo("/newthread")
  await send("Three")
  await until(() => address().startsWith("/threads/"))
  expect(world.threads.all.slice(before).map(({ messages }) => messages[0]?.content)).toEqual(["One", "Two", "Three"])
})

test("a linked or tried skill becomes the chip and leaves the location; one that isn't listed is dropped", async () => {
  const events = recordAnalytics()
  const { address, goTo, history, registry, world } = await renderNewThread({ at: "/newthread?skillId=create-skill" })
  await findAll("button", "Remove /create-a-skill")
  expect(address()).toBe("/newthread")

  await act(async () => history.push("/newthread", trySkillNavState("prospect-research")))
  await findAll("button", "Remove /prospect-research")
  await until(() => !("carriedSkill" in history.location.state))
  await goTo("/newthread?skillId=gone")
  await until(() => address() === "/newthread" && registry.get(carriedSkillAtom) === null)
  expect(events.map(([, properties]) => properties?.source)).toEqual(["deep_link", "try"])

  expect(input().value).toBe("")
  press("Enter")
  await until(() => address().startsWith("/threads/"))
  expect(world.threads.all.find(({ id }) => address().endsWith(id))?.messages[0]?.content).toBe("Prospect research")
})

test("a tried skill becomes the chip also if the list of skills can't be read at first", async () => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: /skills/, refuse: { status: 500 } })
  const { registry } = await renderNewThread({ backend, at: "/newthread?skillId=create-skill" })
  await until(() => toRead(registry.get(invocableSkillsQuery)).error)
  act(() => registry.refresh(invocableSkillsQuery))
  expect(await findAll("button", "Remove /create-a-skill")).toHaveLength(1)
})

test("a start whose user has been signed out meanwhile ends quietly", async () => {
  const { controls, registry, result, unmount } = await renderAppHook(() => useStartThread())
  const answer = controls.hold({ method: "POST", path: "/api/v1/threads" })
  const start = await act(async () => [result.current.handleSend("One")])
  unmount()
  registry.dispose()
  answer()
  expect(await start[0]).toBe(false)
})

test("a message is gone from the composer when the app was reloaded while it opened the new thread", async () => {
  const backend = await connectToLocalBackend()
  const { history, unmount, world } = await renderNewThread({ backend })
  await findAll("textbox")
  write("Who signs?")
  const opening = Promise.withResolvers<boolean>()
  history.block({ blockerFn: () => (opening.resolve(true), new Promise<boolean>(() => {})) })
  press("Enter")
  await act(() => opening.promise)
  expect(world.threads.all.at(-1)?.messages[0]?.content).toBe("Who signs?")
  unmount()
  await renderNewThread({ backend })
  await findAll("textbox")
  await waitFor(() => expect(input().value).toBe(""))
})

const loseAnswer = async (canReadList: boolean, firstMessage: { content?: string; createdAt?: string } = {}) => {
  const app = await renderNewThread()
  const posts = () => app.controls.requestsTo("/api/v1/threads").filter(({ method }) => method === "POST")
  await findAll("textbox")
  await until(() => toRead(app.registry.get(threadNavQuery)).data)
  write("Who signs?")
  const letGo = app.controls.hold({ method: "POST", path: "/api/v1/threads", drop: true })
  press("Enter")
  await until(() => posts().length === 1)
  const thread = app.world.threads.add({ ownerId: MARA.id, title: "Made up" })
  app.world.threads.addMessage(thread, { role: "user", content: "Who signs?", ...firstMessage })
  if (!canReadList) app.controls.addFault({ path: "/api/v1/threads/nav", drop: true, times: Infinity })
  await act(async () => letGo())
  return { ...app, posts, thread }
}

test.each([
  ["at once", true],
  ["when its message is sent again, if it couldn't be looked for before", false],
])("a thread whose creation got no answer is opened %s, and not created twice", async (_when, canReadList) => {
  recordConsole("error")
  const { address, controls, goTo, posts, thread } = await loseAnswer(canReadList)
  if (!canReadList) {
    await until(() => toastText() && input().value === "Who signs?")
    controls.clearFaults()
    press("Enter")
  }
  await until(() => address() === `/threads/${thread.id}`)
  expect([posts().length, toastText() === null]).toEqual([1, canReadList])
  await goTo("/newthread")
  await findAll("textbox")
  expect(input().value).toBe("")
})

test("a thread that was being created during a reload is opened when its message is sent again", async () => {
  const { backend, controls, registry, unmount, world } = await renderNewThread()
  const posts = () => controls.requestsTo("/api/v1/threads").filter(({ method }) => method === "POST")
  await findAll("textbox")
  await until(() => toRead(registry.get(threadNavQuery)).data)
  write("Who signs?")
  const letGo = controls.hold({ method: "POST", path: "/api/v1/threads", drop: true })
  press("Enter")
  await until(() => posts().length === 1)
  const thread = world.threads.add({ ownerId: MARA.id, title: "Made up" })
  world.threads.addMessage(thread, { role: "user", content: "Who signs?" })
  unmount()
  const { address } = await renderNewThread({ backend })
  await findAll("textbox")
  press("Enter")
  await until(() => address() !== "/newthread")
  expect([address(), posts().length]).toEqual([`/threads/${thread.id}`, 1])
  letGo()
})

test.each([
  ["that was started elsewhere meanwhile, with another message,", { content: "Who pays?" }],
  [
    "from yesterday, which wasn't on the list's first page,",
    { createdAt: new Date(Date.now() - 86_400_000).toISOString() },
  ],
])("a thread %s isn't taken for the lost one", async (_name, firstMessage) => {
  recordConsole("error")
  const { posts } = await loseAnswer(true, firstMessage)
  await until(() => toastText())
  press("Enter")
  await waitFor(() => expect(posts()).toHaveLength(2))
})

test("a message that is sent again with another file isn't taken for the one without an answer", async () => {
  recordConsole("error")
  const { controls, registry, result, world } = await renderAppHook(() => useStartThread())
  const posts = () => controls.requestsTo("/api/v1/threads").filter(({ method }) => method === "POST")
  const send = (...message: Parameters<typeof result.current.handleSend>) =>
    act(() => result.current.handleSend(...message))
  await until(() => toRead(registry.get(threadNavQuery)).data)
  controls.addFault({ method: "POST", path: "/api/v1/threads", drop: true })
  await send("Who signs?")
  world.threads.addMessage(world.threads.add({ ownerId: MARA.id, title: "" }), { role: "user", content: "Who signs?" })
  await send("Who signs?", [{ contentRecordId: "contract", filename: "contract.pdf", extractedText: "Signed" }])
  expect(posts()).toHaveLength(2)
})

test("a message that is too long comes back, and the toast says why", async () => {
  recordConsole("error")
  await renderNewThread()
  await findAll("textbox")
  write("x".repeat(50_001))
  press("Enter")
  await until(() => toastText() && input().value.length === 50_001)
  expect(toastText()).toContain("Message is too long")
})

test("the page is empty before onboarding is complete", async () => {
  const { container, registry } = await renderNewThread({ userId: SUNNIVA.id })
  await until(() => registry.get(currentUserAtom)._tag === "Success")
  expect(container.textContent).toBe("")
})
