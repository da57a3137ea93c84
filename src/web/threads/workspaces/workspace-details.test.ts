// @vitest-environment happy-dom
import { act, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { useWorkspaceMutations } from "./use-workspace-mutations.ts"
import { useWorkspaceDetails, useWorkspaceName, workspaceQuery } from "./workspace-details.ts"
import { useWorkspacesList } from "./workspaces-list.ts"

test("the query cache evicts the least recently used of more than 100 workspaces", () => {
  const first = Array.from({ length: 100 }, (_, index) => workspaceQuery(`w${index}`))
  workspaceQuery("w0")
  workspaceQuery("w100")
  expect(workspaceQuery("w0")).toBe(first[0])
  expect(workspaceQuery("w1")).not.toBe(first[1])
})

test("a rename and a deletion reach every reader of the workspace, and a failed refresh keeps the name", async () => {
  const backend = await connectToLocalBackend()
  const { id } = backend.world.workspaces.all[0]!
  const { result } = await renderAppHook(
    () => ({ details: useWorkspaceDetails(id), label: useWorkspaceName(id), ...useWorkspaceMutations() }),
    { backend },
  )
  await waitFor(() => expect(result.current.details).toMatchObject({ loading: false, sources: { items: [] } }))
  await act(() => result.current.update(id, { name: "Freight" }))
  await waitFor(() => expect(result.current.details.workspace?.name).toBe("Freight"))

  backend.controls.addFault({ path: `/api/v1/workspaces/${id}`, drop: true })
  act(() => result.current.details.refetch())
  await waitFor(() => expect(result.current.details.error?.message).toBe("Failed to load workspace"))
  expect(result.current.label).toEqual({ name: "Freight", failed: false })

  backend.controls.clearFaults()
  await act(() => result.current.remove(id))
  await waitFor(() => expect(result.current.label).toEqual({ name: null, failed: true }))
})

test("a rename and a deletion whose answers were lost count as made, and the workspace leaves the lists", async () => {
  const backend = await connectToLocalBackend()
  const { workspaces } = backend.world
  const { id } = workspaces.all[0]!
  const { result } = await renderAppHook(() => ({ ...useWorkspacesList(), ...useWorkspaceMutations() }), { backend })
  const listed = () => result.current.data?.items.some((workspace) => workspace.id === id)
  await waitFor(() => expect(listed()).toBe(true))

  backend.controls.addFault({ method: "PUT", path: `/api/v1/workspaces/${id}`, drop: "answer" })
  await act(() => result.current.update(id, { name: "Freight" }))
  expect(workspaces.all[0]!.name).toBe("Freight")
  backend.controls.addFault({ method: "DELETE", path: `/api/v1/workspaces/${id}`, drop: "answer" })
  await act(() => result.current.remove(id))
  await waitFor(() => expect(listed()).toBe(false))
})
