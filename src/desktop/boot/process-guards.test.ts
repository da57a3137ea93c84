import { spawn } from "node:child_process"
import { once } from "node:events"
import { existsSync, mkdtempSync, readFileSync, rmSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { describe, test } from "vitest"

const BUILD_SETTINGS = "data:text/javascript,globalThis.__DESKTOP_BUILD_SETTINGS__={}"

/** Runs the fixture in a process of its own, because the test's own process can't crash or lose its output. */
const runProgram = async (scenario: string, ...switches: ReadonlyArray<string>) => {
  const folder = mkdtempSync(join(tmpdir(), "orvo-guards-"))
  const program = join(import.meta.dirname, "guarded-process.fixture.ts")
  const child = spawn(process.execPath, ["--import", BUILD_SETTINGS, program, folder, scenario, ...switches], {
    env: { DESKTOP_LOG_LEVEL: "" },
  })
  const streams = [child.stdout, child.stderr]
  const outputs = streams.map((stream) => (scenario === "closed-output" ? void stream.destroy() : text(stream)))
  child.stdin.end()
  const [code] = await once(child, "exit")
  const lines = (name: string) =>
    existsSync(join(folder, name))
      ? readFileSync(join(folder, name), "utf8")
          .trimEnd()
          .split("\n")
          .map((line) => line.slice(line.indexOf(" ") + 1))
      : []
  const result = { code, log: lines("logs/orvo.log"), breadcrumbs: lines("stdio-guard.log") }
  rmSync(folder, { recursive: true })
  return { ...result, output: (await Promise.all(outputs)).join("") }
}

describe.concurrent("a guarded process", { timeout: 30_000 }, () => {
  test("writes no secret to its log or its output, and still logs after its runtime has ended", async ({ expect }) => {
    const { log, output } = await runProgram("secrets")
    expect(log).toEqual([
      "INFO [desktop] file logger installed",
      'INFO opened orvo://auth?code=<redacted> {"refresh_token":"<redacted>"}',
      "INFO interrupted",
      expect.stringMatching(/^ERROR \[desktop\] background task failed cause=.*late/),
    ])
    expect(output).not.toContain("hush")
    for (const line of [log[1], "password=<redacted>", "authorization: <redacted>"]) expect(output).toContain(line)
  })

  test("keeps running when its output is closed, and records that once", async ({ expect }) => {
    const { breadcrumbs, code, log } = await runProgram("closed-output")
    expect({ code, breadcrumbs }).toEqual({ code: 0, breadcrumbs: ["stdio guard tripped: EPIPE"] })
    expect(log).toContain("INFO still alive")
  })

  test.for([
    ["bad-stream", /^FATAL uncaught exception Error: bad\\nstream\\nError: bad\\nstream\\n +at /],
    ["rejection", /^FATAL unhandled rejection <undescribable crash value>$/],
  ] as const)("writes a fatal line and still dies of a %s", async ([scenario, line], { expect }) => {
    const { code, log } = await runProgram(scenario)
    expect(code).not.toBe(0)
    expect(log[1]).toMatch(line)
  })

  test("prints its crash without the secrets that the error carries", async ({ expect }) => {
    const { output } = await runProgram("secret-crash")
    expect(output).toContain("no route for orvo://auth?code=<redacted>")
    expect(output).not.toContain("hush")
  })

  test("ends when a debugging switch can't be removed", async ({ expect }) => {
    const { code, log } = await runProgram("secrets", "remote-debugging-pipe")
    expect(code).toBe(1)
    expect(log.slice(1)).toEqual(["ERROR desktop.remote_debugging.refusal_failed switches=remote-debugging-pipe"])
  })
})
