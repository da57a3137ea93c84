import { expect } from "vitest"
import { untilQuit } from "../scripts/local-orvo.ts"
import { conversationIn, untilTranscribed } from "./on-a-call.ts"
import { type Orvo, type RunningDesktop, test } from "./orvo.ts"

const watch = async (orvo: Orvo, desktop: RunningDesktop) => {
  const viewer = await orvo.openBrowser("/health")
  await viewer.goto(desktop.address)
  await viewer.locator(".window img").waitFor()
  return viewer
}

test("when the desktop app is killed, its launcher and the live page say so until it starts again", async ({
  orvo,
}) => {
  const desktop = await orvo.start()
  const viewer = await watch(orvo, desktop)

  desktop.process.kill("SIGKILL")
  await expect(untilQuit(desktop)).rejects.toThrow("The desktop app was killed by SIGKILL.")
  await viewer.getByRole("alert").getByText("Orvo has stopped unexpectedly").waitFor()
  expect(await viewer.locator(".window, .bar").count()).toBe(0)

  await orvo.start({ port: Number(new URL(desktop.address).port) })
  await viewer.locator(".window img").waitFor()
  expect(await viewer.getByRole("alert").count()).toBe(0)
})

test("the app quits cleanly when its launcher disconnects, and the live page says so", async ({ orvo }) => {
  const desktop = await orvo.start()
  const viewer = await watch(orvo, desktop)

  desktop.quit()
  await untilQuit(desktop)
  expect(orvo.log()).toContain("drain complete")
  await viewer.getByRole("alert").getByText("Orvo has quit").waitFor()
})

test("a recording ends before Windows shuts down", async ({ orvo }) => {
  const desktop = await orvo.startSignedIn({ platform: "win32" })
  await desktop.perform({ do: "start-call", script: conversationIn() })
  const recording = await untilTranscribed(orvo)
  await desktop.perform({ do: "end-session" })
  await desktop.exited
  expect(orvo.log()).toContain("drain complete")
  expect(recording.endedAt).not.toBeNull()
})
