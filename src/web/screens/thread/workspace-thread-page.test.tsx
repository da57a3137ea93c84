// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { toRead } from "#web/api/hooks/read.ts"
import { chooseFromMenu, press } from "#web/library/menus.fixture.ts"
import { DeleteThreadProvider } from "#web/threads/actions/delete-thread-provider.tsx"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { workspaceQuery } from "#web/threads/workspaces/workspace-details.ts"
import { WorkspaceThreadPage } from "./workspace-thread-page.tsx"
// Loaded ahead, so that no test waits for them.
import "./side/detail-surface.tsx"
import "./side/thread-rail.tsx"
import "./tools/thread-tools-host.tsx"

/** Opens the first of a workspace's two threads. */
const open = async () => {
  const backend = await connectToLocalBackend()
  const { threads, workspaces } = backend.world
  const { id: workspaceId } = workspaces.add({ ownerId: MARA.id, name: "Ostrel Health" })
  const add = (title: string) => threads.add({ ownerId: MARA.id, title, workspaceId }).id
  const [pilot, renewal] = [add("Pilot"), add("Renewal")]
  const page = (threadId: string) => (
    <PracticeCallPortProvider>
      <DeleteThreadProvider deleteThread={() => {}}>
        <WorkspaceThreadPage workspaceId={workspaceId} threadId={threadId} search={{}} />
      </DeleteThreadProvider>
    </PracticeCallPortProvider>
  )
  const plan = { ownerId: MARA.id, name: "Plan", text: "Offer two years.", threadId: pilot }
  backend.world.library.addArtifact(plan)
  const { registry, rerender } = await renderApp(page(pilot), { backend })
  const input = await screen.findByRole("textbox", { name: "Message input" })
  return { ...backend, input, registry, showRenewal: () => rerender(page(renewal)), workspaceId }
}

test("the conversation and its draft stay when the workspace can't be read again after an upload", async () => {
  const { controls, input, registry, workspaceId } = await open()
  fireEvent.change(input, { target: { value: "A draft" } })
  controls.addFault({ path: `/api/v1/workspaces/${workspaceId}`, refuse: { status: 503 } })
  const dataTransfer = { types: ["Files"], files: [new File(["Terms"], "terms.txt", { type: "text/plain" })] }
  fireEvent(document.body, Object.assign(new Event("drop", { bubbles: true, cancelable: true }), { dataTransfer }))
  await screen.findByRole("img", { name: "Ready" })
  await until(() => toRead(registry.get(workspaceQuery(workspaceId))).error)
  screen.getByText("Ostrel Health")
  expect(screen.getByRole("textbox", { name: "Message input" })).toHaveProperty("value", "A draft")
})

test("neither a thread's document nor its dialog stays open when another thread of the workspace is shown", async () => {
  const { showRenewal } = await open()
  await press("Sources")
  await press(/^Document artifact/)
  await screen.findByText("Offer two years.")
  await chooseFromMenu("Thread actions", "Move to workspace")
  await screen.findByRole("dialog", { name: "Move Thread" })
  showRenewal()
  await until(() => screen.queryAllByText("Renewal").length > 0)
  await until(() => screen.queryByText("Offer two years.") === null)
  expect(screen.queryByRole("dialog", { name: "Move Thread" })).toBeNull()
})
