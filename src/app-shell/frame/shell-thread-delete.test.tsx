// @vitest-environment happy-dom
import { act, fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { beginCall } from "#local/backend/companion/companion.fixture.ts"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { installMainProcess } from "#testing/main-process.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toastText } from "#testing/toasts.ts"
import { captureState } from "#web/companion/indicator/capture-state.fixture.ts"
import { useGlobalSessionRestore } from "#web/meetings/bots/use-global-session-restore.ts"
import { callBotSessionsAtom } from "#web/meetings/bots/call-bot-sessions.ts"
import { activeMeetingAtom, useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import { ZOOM } from "#web/meetings/meetings.fixture.ts"
import { pendingArchivesAtom } from "#web/threads/actions/pending-archives.ts"
import { useShellThreadDelete } from "./use-shell-thread-delete.tsx"

const Shell = ({ threadId }: { readonly threadId: string }) => {
  useGlobalSessionRestore()
  useActiveMeeting()
  const { deleteThread, question } = useShellThreadDelete()
  return (
    <>
      <button onClick={() => deleteThread(threadId)}>Delete</button>
      {question}
    </>
  )
}
const press = (name: string) => fireEvent.click(screen.getByRole("button", { name }))

test("Back from a deleted thread skips it, and opening it again before its deletion is sent keeps it", async () => {
  const backend = await connectToLocalBackend()
  const { id } = backend.world.threads.add({ ownerId: MARA.id, title: "Renewal" })
  const page = await renderApp(<Shell threadId={id} />, { backend, at: "/threads" })
  await page.goTo(`/threads/${id}`)
  press("Delete")
  await until(() => page.address() === "/home" && toastText()?.includes("Thread deleted"))
  await act(async () => page.history.back())
  expect([page.address(), page.registry.get(pendingArchivesAtom).has(id)]).toEqual(["/threads", true])
  await page.goTo(`/threads/${id}`)
  await until(() => toastText() === "Thread restored")
  expect(page.registry.get(pendingArchivesAtom).has(id)).toBe(false)
})

test("before a bot's thread is deleted, the bot is taken out of the call", async () => {
  const backend = await connectToLocalBackend()
  const { calls, threads } = backend.world
  const { id: threadId } = threads.add({ ownerId: MARA.id, title: "Renewal" })
  const bot = calls.addBotSession({ ownerId: MARA.id, threadId, title: null, link: ZOOM, platform: "zoom" })
  const { controls, registry } = await renderApp(<Shell threadId={threadId} />, { backend })
  await until(() => registry.get(callBotSessionsAtom).length)
  press("Delete")
  await screen.findByRole("dialog")

  controls.addFault({ path: /leave$/, refuse: { status: 500 } })
  press("Leave and delete")
  await until(() => controls.requestsTo(/leave$/).length === 1 && !screen.getByText("Cancel").matches(":disabled"))
  expect(registry.get(pendingArchivesAtom).has(threadId)).toBe(false)
  press("Leave and delete")
  await until(() => registry.get(pendingArchivesAtom).has(threadId))
  expect(bot.endedAt).not.toBeNull()
})

test.each([
  ["this computer", true, "Stop and delete"],
  ["another computer", false, "Delete"],
])("the thread of a call that %s transcribes", async (_, isOwn, answer) => {
  const backend = await connectToLocalBackend()
  const { call, thread } = beginCall(backend.world)
  const stop = Promise.withResolvers<object>()
  const main = installMainProcess({
    "capture:state-get": captureState("capturing", isOwn ? call.id : "another"),
    "recording:stop": () => stop.promise,
  })
  const { registry } = await renderApp(<Shell threadId={thread.id} />, { backend })
  await until(() => registry.get(activeMeetingAtom))
  press("Delete")
  await screen.findByRole("dialog")
  press(answer)
  await main.push("capture:state-changed", captureState("stopped", call.id))
  expect(screen.queryByText(/go on transcribing/)).toBeNull()
  stop.resolve({})
  await until(() => !screen.queryByRole("dialog"))
  expect(registry.get(pendingArchivesAtom).has(thread.id)).toBe(true)
  expect(main.sentOn("recording:stop")).toHaveLength(isOwn ? 1 : 0)
})
