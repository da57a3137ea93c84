import { Cause, Effect, Logger } from "effect"
import { afterEach, expect, test } from "vitest"
import { WindowError } from "#contract/shell/desktop-errors.ts"
import { attachLogFileSink, fileLogger } from "./file-logger.ts"
import { desktopMinimumLogLevel } from "./log-level.ts"

afterEach(() => attachLogFileSink({ write: () => {} }))

const run = (task: Effect.Effect<void>) =>
  Effect.runSync(Effect.provideService(task, Logger.CurrentLoggers, new Set([fileLogger])))

/** The lines without their time. */
const linesOf = (task: Effect.Effect<void>, onWrite: (count: number) => void = () => {}) => {
  const lines: Array<string> = []
  attachLogFileSink({ write: (line) => onWrite(lines.push(line.replace(/^\d{4}-\d\d-\d\dT[\d:]{8}\.\d{3}Z /, ""))) })
  run(task)
  return lines
}

const cyclic: Record<string, unknown> = {}
cyclic["self"] = cyclic
const loop: Array<unknown> = ["again"]
loop.push(loop)

test.each([
  [Effect.annotateLogs(Effect.logWarning("hi"), { Zeta: 1, alpha: "a b" }), "WARN hi alpha=a b Zeta=1\n"],
  [Effect.annotateLogs(Effect.logInfo("one\r\ntwo"), { text: "a\nb" }), "INFO one\\r\\ntwo text=a\\nb\n"],
  [Effect.logError("failed", new WindowError({ message: "no disk" })), "ERROR failed WindowError: no disk\n"],
  [
    Effect.logInfo({ a: [1] }, undefined, cyclic, loop),
    'INFO {"a":[1]} undefined <unserializable> again <unserializable>\n',
  ],
  [
    Effect.annotateLogs(Effect.logInfo("hi"), { cyclic, big: 1n }),
    "INFO hi big=<unserializable> cyclic=<unserializable>\n",
  ],
])("writes a record as one line (%#)", (task, line) => {
  expect(linesOf(task)).toEqual([line])
})

test("a cause becomes an annotation on the same line", () => {
  const [line] = linesOf(Effect.logError("failed", Cause.die(new Error("boom"))))
  expect(line).toMatch(/^ERROR failed cause=Error: boom\\n[^\n]*\n$/)
})

test("drops what is logged during a write, and logs a write that throws", () => {
  const lines = linesOf(Effect.logInfo("outer"), (count) => {
    run(Effect.logInfo("inner"))
    if (count === 1) throw new Error("broken")
  })
  expect(lines).toEqual(["INFO outer\n", "ERROR [desktop] log record write failed error=Error: broken\n"])
})

test.each([
  [" Warning ", "info", "Warn"],
  ["warn", "debug", "Debug"],
  [undefined, "off", "Info"],
  ["none", "info", "None"],
])("the level %j over the build's %j is %s", (raw, baked, level) => {
  expect(desktopMinimumLogLevel(raw, baked)).toBe(level)
})
