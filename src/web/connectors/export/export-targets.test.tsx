// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderApp } from "#testing/render-app.tsx"
import type { ToolPolicy } from "#web/api/connectors/tool-policy.ts"
import { ExportTargetsWatcher } from "./export-targets.ts"

// OneDrive is connected from the start but isn't reported until its policy becomes "always_allow",
// which shows that a connection alone is not enough.
test("a connector is an export target while it may create files unasked, followed over one stream", async () => {
  const backend = await connectToLocalBackend()
  const { connectors } = backend.world
  connectors.connect(MARA, "onedrive", [])
  const setPolicy = (provider: "drive" | "onedrive", policy: ToolPolicy) =>
    connectors.setPolicy(connectors.connectionOf(MARA, provider)!, [{ name: "create_file", group: "write" }], policy)
  // Counts only the GET requests to the events path. The count must be 1 both before and after the
  // policy changes, although two providers are watched.
  const streams = () => backend.controls.requestsTo(/data-sources\/events/).filter(({ method }) => method === "GET")
  const reported: Array<ReadonlyArray<string>> = []

  await renderApp(<ExportTargetsWatcher onChange={(providers) => reported.push(providers)} />, { backend })
  await expect.poll(() => [reported.at(-1), streams().length]).toEqual([["drive"], 1])
  setPolicy("onedrive", "always_allow")
  // Waiting for the third report before the next change keeps the two changes from merging into
  // one, so the exact sequence below can be compared.
  await expect.poll(() => reported.length).toBe(3)
  setPolicy("drive", "off")
  await expect.poll(() => reported).toEqual([[], ["drive"], ["drive", "onedrive"], ["onedrive"]])
  expect(streams()).toHaveLength(1)
})
