import { expect } from "vitest"
import { test } from "./orvo.ts"

test("the desktop app starts, shows what it stands on, and quits in order", async ({ orvo }) => {
  const desktop = await orvo.start({ output: "pipe" })
  let log = ""
  desktop.process.stdout?.on("data", (text) => (log += text))
  const page = await desktop.pageAt("orvo://desktop/")

  await page.getByText("Signed out").waitFor()
  await page.getByText("Connected").waitFor()

  await desktop.perform({ do: "quit" })
  expect(await desktop.exited).toBe(0)
  expect(log).toMatch(/drain started[^]*drain complete/)
})
