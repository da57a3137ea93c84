// @vitest-environment happy-dom
import { fireEvent, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useWorkspaceArtifacts } from "#web/library/lists/use-artifact-lists.ts"
import { useWorkspaceName } from "#web/threads/workspaces/workspace-details.ts"
import { useLiveThreadEvents } from "./use-shell-session.ts"

test("an open workspace takes the names that another window gives to it and its threads", async () => {
  const backend = await connectToLocalBackend()
  const { threads, workspaces } = backend.world
  const workspace = workspaces.all[0]!
  const { result } = await renderAppHook(
    () => {
      useLiveThreadEvents()
      return [useWorkspaceName(workspace.id).name, useWorkspaceArtifacts(workspace.id).data?.[0]?.originThreadTitle]
    },
    { backend },
  )
  await waitFor(() => expect(result.current).toEqual(["Vessim Freight", "Vessim Freight: pilot"]))
  workspaces.rename(workspace, "Freight")
  await waitFor(() => expect(result.current[0]).toBe("Freight"))
  threads.change(
    threads.all.find(({ title }) => title === "Vessim Freight: pilot")!,
    { title: "Pilot" },
  )
  await waitFor(() => expect(result.current).toEqual(["Freight", "Pilot"]))

  workspace.name = "Renamed while the event stream was down"
  fireEvent.focus(window)
  await waitFor(() => expect(result.current[0]).toBe(workspace.name))
})
