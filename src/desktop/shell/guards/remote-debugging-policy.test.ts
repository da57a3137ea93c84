import { expect, test } from "vitest"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { enforceRemoteDebuggingPolicy, logRemoteDebuggingDecision } from "./remote-debugging-policy.ts"

const BOTH = ["remote-debugging-pipe", "remote-debugging-port"]
const annotations = { switches: "remote-debugging-port,remote-debugging-pipe" }
const allowed = [{ level: "Info", message: "desktop.remote_debugging.allowed", annotations }]
const refused = [{ level: "Warn", message: "desktop.remote_debugging.refused", annotations }]

test.each([
  { isPackaged: true, allowedByBuild: false, given: ["lang"], left: ["lang"], lines: [] },
  { isPackaged: true, allowedByBuild: false, given: BOTH, left: [], lines: refused },
  { isPackaged: true, allowedByBuild: true, given: BOTH, left: BOTH, lines: allowed },
  { isPackaged: false, allowedByBuild: false, given: BOTH, left: BOTH, lines: allowed },
])(
  "packaged $isPackaged, allowed $allowedByBuild: of $given remain $left",
  async ({ given, left, lines, ...access }) => {
    const { logs, run } = makeTestRuntime()
    const switches = new Set(given)
    const decision = enforceRemoteDebuggingPolicy({
      ...access,
      commandLine: { hasSwitch: (name) => switches.has(name), removeSwitch: (name) => switches.delete(name) },
    })
    await run(logRemoteDebuggingDecision(decision))
    expect([...switches]).toEqual(left)
    expect(logs).toEqual(lines)
  },
)
