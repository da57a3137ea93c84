// @vitest-environment happy-dom
import { waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useWorkspaceName } from "#web/threads/workspaces/workspace-details.ts"
import { useLiveThreadEvents } from "./use-shell-session.ts"

test("an open workspace takes the name that another window gives it", async () => {
  const backend = await connectToLocalBackend()
  const workspace = backend.world.workspaces.all[0]!
  const { result } = await renderAppHook(
    () => {
      useLiveThreadEvents()
      return useWorkspaceName(workspace.id).name
    },
    { backend },
  )
  await waitFor(() => expect(result.current).toBe("Vessim Freight"))
  backend.world.workspaces.rename(workspace, "Freight")
  await waitFor(() => expect(result.current).toBe("Freight"))
})
