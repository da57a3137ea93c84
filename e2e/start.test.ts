import { existsSync, mkdirSync } from "node:fs"
import { join } from "node:path"
import { expect } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { test } from "./orvo.ts"

test("the desktop app starts without an earlier release's disk cache, shows its login page, and quits cleanly", async ({
  orvo,
}) => {
  const oldCache = join(orvo.home, "user-data/Cache")
  mkdirSync(join(oldCache, "Cache_Data"), { recursive: true })
  const desktop = await orvo.start({ output: "pipe" })
  let log = ""
  desktop.process.stdout?.on("data", (text) => (log += text))
  const page = await desktop.pageAt("orvo://desktop/")

  // This button depends on the backend's answer.
  await page.getByRole("button", { name: "Sign in with Microsoft" }).waitFor()
  expect(existsSync(oldCache)).toBe(false)

  await desktop.perform({ do: "quit" })
  expect(await desktop.exited).toBe(0)
  expect(log).toMatch(/drain started[^]*drain complete/)
})

test("the desktop app's page reaches the backend with its token, over event streams and WebSockets", async ({
  orvo,
}) => {
  const desktop = await orvo.start()
  const page = await desktop.pageAt("orvo://desktop/")
  const answers = await page.evaluate(async (token) => {
    const api = "https://app.orvo.test/api/v1"
    const headers = { authorization: `Bearer ${token}`, "x-client-version": "1.0.0" }
    const stream = await fetch(`${api}/session-events/stream`, { headers })
    const session = await fetch(`${api}/dictation/session`, { method: "POST", headers })
    const { ticket } = (await session.json()) as { ticket: string }
    const socket = new WebSocket(`${api.replace("https", "wss")}/dictation/stream/${ticket}`)
    const opened = await new Promise((resolve) => {
      socket.onopen = () => resolve("open")
      socket.onclose = () => resolve("closed")
    })
    return [stream.headers.get("content-type"), opened]
  }, orvo.backend.tokenOf(MARA.id))
  expect(answers).toEqual(["text/event-stream", "open"])
})

test("the web app greets a new visitor in an ordinary browser", async ({ orvo }) => {
  const page = await orvo.openBrowser()
  await page.getByRole("button", { name: "Sign up with Microsoft" }).waitFor()
  await expect.poll(() => page.title()).toBe("Sign up – Orvo")
})
