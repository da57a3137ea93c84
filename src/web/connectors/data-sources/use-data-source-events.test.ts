// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { recordConsole } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { recordTimeouts, stopClock, until } from "#testing/time.ts"
import { useDataSourcePolicies } from "./use-data-source-policies.ts"

test("a policy that was changed while the event stream was down is read after the reconnect", async () => {
  recordConsole("error")
  const backend = await connectToLocalBackend()
  const { result } = await renderAppHook(() => useDataSourcePolicies("hubspot").effectiveByTool.get("get_record"), {
    backend,
  })
  await until(() => result.current === "always_allow")
  const pass = stopClock()
  const delays = recordTimeouts()
  backend.cutConnections()
  await until(() => delays.some((ms) => ms >= 3000 && ms < 5000))
  const connection = backend.world.connectors.connectionOf(MARA, "hubspot")!
  backend.world.connectors.setPolicy(connection, [{ name: "get_record", group: "read_only" }], "off")
  await pass(5000)
  await until(() => result.current !== "always_allow")
  expect(result.current).toBe("off")
})
