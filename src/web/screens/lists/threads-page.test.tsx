// @vitest-environment happy-dom
import { fireEvent, screen } from "@testing-library/react"
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import { DeleteThreadProvider } from "#web/threads/actions/delete-thread-provider.tsx"
import { ThreadsPage } from "./threads-page.tsx"

test("a failed read says so instead of showing an empty list, and a retry brings the threads", async () => {
  const backend = await connectToLocalBackend()
  backend.controls.addFault({ path: "/api/v1/threads/paginated", drop: true, times: 1 })
  await renderApp(
    <DeleteThreadProvider deleteThread={() => {}}>
      <ThreadsPage page={1} />
    </DeleteThreadProvider>,
    { backend },
  )
  await screen.findByText("Failed to load data")
  expect(screen.queryByText("No threads yet")).toBeNull()

  fireEvent.click(screen.getByRole("button", { name: "Try again" }))
  await screen.findByText("Pellowby renewal terms")
  expect(screen.queryByText("Failed to load data")).toBeNull()
})
