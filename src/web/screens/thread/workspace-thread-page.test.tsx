// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { until } from "#testing/time.ts"
import { DeleteThreadProvider } from "#web/threads/actions/delete-thread-provider.tsx"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { WorkspaceThreadPage } from "./workspace-thread-page.tsx"

test("the conversation and its draft stay when the workspace can't be read again after an upload", async () => {
  const backend = await connectToLocalBackend()
  const { controls, world } = backend
  const { id: workspaceId } = world.workspaces.add({ ownerId: MARA.id, name: "Ostrel Health" })
  const { id: threadId } = world.threads.add({ ownerId: MARA.id, title: "Pilot", workspaceId })
  await renderApp(
    <PracticeCallPortProvider>
      <DeleteThreadProvider deleteThread={() => {}}>
        <WorkspaceThreadPage workspaceId={workspaceId} threadId={threadId} search={{}} />
      </DeleteThreadProvider>
    </PracticeCallPortProvider>,
    { backend },
  )
  const input = await screen.findByRole("textbox", { name: "Message input" })
  fireEvent.change(input, { target: { value: "A draft" } })

  const path = `/api/v1/workspaces/${workspaceId}`
  const readsBefore = controls.requestsTo(path).length
  controls.addFault({ path, refuse: { status: 503 } })
  const dataTransfer = { types: ["Files"], files: [new File(["Terms"], "terms.txt", { type: "text/plain" })] }
  fireEvent(document.body, Object.assign(new Event("drop", { bubbles: true, cancelable: true }), { dataTransfer }))
  await screen.findByRole("img", { name: "Ready" })
  await until(() => controls.requestsTo(path).length > readsBefore)
  await screen.findByText("Ostrel Health")
  expect(screen.getByRole("textbox", { name: "Message input" })).toHaveProperty("value", "A draft")
})
