import { expect } from "vitest"
import { startRun } from "#local/backend/automations/runs/run-attempt.ts"
import { openSubjectsOf } from "#local/backend/automations/subjects.ts"
import { test } from "./orvo.ts"
import { eventually, pathOf, signedInPage } from "./signed-in.ts"

test("a pinned automation's row follows its run live, and opens the automation", async ({ orvo }) => {
  const { setFlag, world } = orvo.backend
  setFlag("enable_automations", true)
  const automation = world.automations.all.find(({ pinnedAt }) => pinnedAt)!
  const page = await signedInPage(orvo)
  const row = page.getByRole("region", { name: "Pinned" }).getByRole("button", { name: automation.name })
  const label = () => row.getAttribute("aria-label")
  expect(await label()).toBe("Prepare for customer meetings")

  const { switches } = world.assistant
  world.automations.queueMs = 0
  switches.planNextTurn({ stallAt: "start", failAt: "work" })
  startRun(world, automation, openSubjectsOf(world, automation)[0]!, "manual")
  await eventually(label).toBe("Prepare for customer meetings, Running")
  switches.resume()
  await eventually(label).toBe("Prepare for customer meetings, Failed Unread")

  await row.click()
  await eventually(() => pathOf(page)).toBe(`/automations/${automation.id}`)
  await eventually(() => row.getAttribute("aria-current")).toBe("page")
})
