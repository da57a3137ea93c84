// @vitest-environment happy-dom
import { act, waitFor } from "@testing-library/react"
import { expect, test } from "vitest"
import { recordAnalytics } from "#testing/analytics.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { AUTOMATIONS_ON, backendWithAutomation } from "../automations.fixture.ts"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { useAutomationMutations } from "./automation-mutations.ts"
import { useSubjectChoices } from "./use-subject-choices.ts"

test("writes resolve with their refusal, refresh the reads, and are tracked only when they succeed", async () => {
  const tracked = recordAnalytics()
  const { addRun, automation, backend } = await backendWithAutomation()
  const { id } = automation
  const { automations } = backend.world
  automations.queueMs = 60_000
  const failedRun = addRun()
  automations.endRun(automation, failedRun, { outcome: "failed", failureCode: "generation_failed", summary: "" })
  const { result } = await renderAppHook(
    () => ({ ...useAutomationMutations(), list: useAutomationSummaries(), subjects: useSubjectChoices(id) }),
    { backend, flags: AUTOMATIONS_ON },
  )
  await waitFor(() => expect(result.current.subjects.choices.length * result.current.list.summaries.length).not.toBe(0))
  const { change, disable, list, rerun, runNow, subjects } = result.current

  expect(await act(() => change(id, { connectors: ["salesforce"] }))).toEqual({
    ok: false,
    error: "InvalidAutomation",
    reason: "connector_not_connected",
    refused: ["salesforce"],
  })
  expect(await act(() => rerun(list.summaries[0]!.lastRun!))).toMatchObject({ ok: true, run: { attempt: 2 } })
  const { reference } = subjects.choices[0]!
  expect(await act(() => runNow(id, reference))).toEqual({ ok: false, error: "AutomationsRunInProgress" })
  await act(() => disable(id))
  await waitFor(() => expect(result.current.list.summaries[0]!.badge).toBe("off"))
  expect(tracked).toEqual([
    ["automations.ui.retry", { runId: failedRun.id, failureCode: "generation_failed", source: "rail" }],
    ["automations.ui.toggled", { automationId: id, enabled: false }],
  ])
})

test("a change and a deletion whose answers were lost count as made", async () => {
  const { automation, backend } = await backendWithAutomation()
  const { result } = await renderAppHook(useAutomationMutations, { backend, flags: AUTOMATIONS_ON })
  const { change, remove } = result.current
  const { id, instructions, trigger } = automation
  const losingAnswer = (write: () => Promise<unknown>) => {
    backend.controls.addFault({ path: `/api/v1/automations/${id}`, drop: "answer" })
    return act(write)
  }
  const changes = { name: "Renamed", instructions, trigger: { ...trigger, offsetMinutes: 30 } }
  expect(await losingAnswer(() => change(id, changes))).toMatchObject({ ok: true, automation: { name: "Renamed" } })
  expect(await losingAnswer(() => remove(id))).toEqual({ ok: true })
})

test("a run whose answer was lost counts as started, and a second try starts no other", async () => {
  const { automation, backend } = await backendWithAutomation()
  const { id } = automation
  const { controls, world } = backend
  const { result } = await renderAppHook(
    () => ({ ...useAutomationMutations(), list: useAutomationSummaries(), subjects: useSubjectChoices(id) }),
    { backend, flags: AUTOMATIONS_ON },
  )
  await waitFor(() => expect(result.current.subjects.choices.length * result.current.list.summaries.length).not.toBe(0))
  const { reference } = result.current.subjects.choices[0]!
  const runNow = () => act(() => result.current.runNow(id, reference))
  const failRun = () => {
    const running = world.automations.runs.find(({ endedAt }) => !endedAt)!
    const verdict = { outcome: "failed", failureCode: "generation_failed", summary: "" } as const
    world.automations.endRun(automation, running, verdict)
  }
  world.automations.queueMs = 60_000

  controls.addFault({ method: "POST", path: /run$/, drop: "answer" })
  expect(await runNow()).toMatchObject({ ok: true, run: { kind: "manual" } })
  failRun()

  controls.addFault({ method: "POST", path: /run$/, drop: "answer" })
  controls.addFault({ path: "/api/v1/automations", refuse: { status: 503 }, times: Infinity })
  expect(await runNow()).toMatchObject({ ok: false })
  failRun()
  controls.clearFaults()
  const found = await runNow()
  expect(found).toMatchObject({ ok: true, run: { outcome: "failed" } })
  expect(world.automations.runs).toHaveLength(2)

  controls.addFault({ method: "POST", path: /rerun$/, drop: "answer" })
  expect(await act(() => result.current.rerun(found.ok ? found.run : null!))).toMatchObject({ run: { attempt: 2 } })
})

test("a write to an automation that was deleted elsewhere takes it off the list", async () => {
  const { automation, backend } = await backendWithAutomation()
  const { result } = await renderAppHook(() => ({ ...useAutomationMutations(), list: useAutomationSummaries() }), {
    backend,
    flags: AUTOMATIONS_ON,
  })
  await waitFor(() => expect(result.current.list.summaries).toHaveLength(1))
  backend.world.automations.remove(automation)

  const saved = await act(() => result.current.change(automation.id, { name: "Renamed" }))
  expect(saved).toMatchObject({ ok: false, error: "AutomationsNotFound" })
  await waitFor(() => expect(result.current.list.summaries).toEqual([]))
})
