import { join } from "node:path"
import { Effect } from "effect"
import { disposeMainRuntime, runMainFork, runMainPromise, runMainSync } from "./main-runtime.ts"
import { installProcessGuards } from "./process-guards.ts"

/** A main program of a packaged build that installs the guards and then runs the scenario that its test names. */
const [folder = "", scenario = "", ...switches] = process.argv.slice(2)

runMainSync(Effect.logInfo("too early"))
installProcessGuards({
  paths: { userData: () => folder, logs: () => join(folder, "logs") },
  commandLine: { hasSwitch: (name) => switches.includes(name), removeSwitch: () => {} },
  isPackaged: true,
  allowedByBuild: false,
  exit: (code) => process.exit(code),
  now: Date.now,
  runFork: runMainFork,
})

const scenarios: Record<string, () => unknown> = {
  secrets: async () => {
    runMainSync(Effect.logInfo("opened orvo://auth?code=hush", { refresh_token: "hush" }))
    runMainSync(Effect.logDebug("too detailed"))
    console.log("a library prints password=hush")
    process.stderr.write(Buffer.from("authorization: hush\n"))
    runMainFork(Effect.onInterrupt(Effect.never, () => Effect.logInfo("interrupted")))
    await runMainPromise(disposeMainRuntime)
    runMainFork(Effect.fail("late"))
  },
  "closed-output": async () => {
    await new Promise((resolve) => process.stdin.resume().on("end", resolve))
    for (const stream of [process.stdout, process.stderr]) await new Promise((resolve) => stream.write("lost", resolve))
    runMainSync(Effect.logInfo("still alive"))
  },
  "bad-stream": () => process.stdout.emit("error", Object.assign(new Error("bad\nstream"), { code: "EBADF" })),
  "secret-crash": () => {
    throw Object.assign(new Error("no route for orvo://auth?code=hush"), { request: { token: "hush" } })
  },
  rejection: () => Promise.reject(Object.create(null)),
}
setImmediate(scenarios[scenario] ?? (() => {}))
