// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test } from "vitest"
import { renderPage, renderPageHook } from "#testing/render-app.tsx"
import {
  carriedSkillAtom,
  readCarriedSkillNavState,
  setCarriedSkill,
  takeCarriedSkill,
  useCarriedSkillReceiver,
  useTrySkill,
} from "./carried-skill.ts"

const Receiver = () => {
  useCarriedSkillReceiver()
  return null
}

test("trying a skill carries it to the new thread, where it is taken once", async () => {
  const { address, history, registry, result } = await renderPageHook(useTrySkill)
  expect(readCarriedSkillNavState(history.location.state)).toBeUndefined()
  await act(async () => result.current("recap"))
  expect(address()).toBe("/newthread")

  const { origin, skillId } = readCarriedSkillNavState(history.location.state)!
  setCarriedSkill(registry, skillId, origin)
  expect([takeCarriedSkill(registry), takeCarriedSkill(registry)]).toEqual([{ skillId: "recap", origin: "try" }, null])
})

test("a carried skill survives a change of receiver, and is dropped with the last one", async () => {
  const { registry, rerender } = await renderPage(<Receiver key="first" />)
  setCarriedSkill(registry, "recap", "deep_link")
  await act(async () => rerender(<Receiver key="second" />))
  expect(registry.get(carriedSkillAtom)).not.toBeNull()
  await act(async () => rerender(null))
  expect(registry.get(carriedSkillAtom)).toBeNull()
})
