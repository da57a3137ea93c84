import { spawn } from "node:child_process"
import { randomUUID } from "node:crypto"
import { once } from "node:events"
import { text } from "node:stream/consumers"
import { expect, onTestFinished, test } from "vitest"

const HOLD_LOCK = `
  const { lockCheckout } = await import(${JSON.stringify(new URL("checkout-lock.ts", import.meta.url))})
  await lockCheckout(process.argv[1], "npm start")
  console.log("locked")
  process.stdin.resume()`

const startIn = (checkout: string) => {
  const child = spawn(process.execPath, ["--input-type=module", "--eval", HOLD_LOCK, checkout])
  onTestFinished(() => void child.stdin.end())
  return { child, outcome: Promise.race([once(child.stdout, "data").then(String), text(child.stderr)]) }
}

test("only one Orvo can run in a checkout, and killing it releases the lock", async () => {
  const checkout = randomUUID()
  const first = startIn(checkout)
  expect(await first.outcome).toBe("locked\n")
  expect(await startIn(checkout).outcome).toContain(
    `Orvo already runs from this folder: "npm start", process ${first.child.pid}.`,
  )
  expect(await startIn(randomUUID()).outcome).toBe("locked\n")

  first.child.kill("SIGKILL")
  await once(first.child, "exit")
  expect(await startIn(checkout).outcome).toBe("locked\n")
})
