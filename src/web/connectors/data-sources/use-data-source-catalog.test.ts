// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderAppHook } from "#testing/render-app.tsx"
import { connectorDisplay } from "../vocabulary/connector-display.ts"
import { useConnectorDisplayName, useDataSourceCatalog } from "./use-data-source-catalog.ts"

test("every entry has a bundled icon, and the catalog's name comes before the built-in one", async () => {
  const { controls, result } = await renderAppHook(() => ({
    ...useDataSourceCatalog(),
    names: [useConnectorDisplayName("gong"), useConnectorDisplayName("clay"), useConnectorDisplayName("fax")],
  }))
  // Waiting for the full count also keeps the icon check below from passing on an empty list.
  await expect.poll(() => result.current.connectors.length).toBe(32)
  const { connectors } = result.current
  expect(connectors.filter(({ icon, provider }) => icon !== connectorDisplay(provider).icon)).toEqual([])

  // Copies of a real entry, so that the answer keeps a valid shape. The build has no `mdi:bird`,
  // so both icons have to be replaced.
  const newer = ["gong", "pigeon"].map((provider) =>
    Object.assign({}, connectors[0], { provider, name: "Renamed", icon: "mdi:bird" }),
  )
  controls.addFault({ method: "GET", path: /catalog/, refuse: { status: 200, body: { connectors: newer } } })
  act(result.current.refresh)
  // `gong` takes the catalog's new name. `clay` is no longer listed and falls back to its built-in
  // label, and `fax`, which has none, shows its own id.
  await expect.poll(() => result.current.names).toEqual(["Renamed", "Clay", "fax"])
  expect(result.current.connectors.map(({ icon }) => icon)).toEqual(["orvo-connectors:gong", "ph:link"])
})
