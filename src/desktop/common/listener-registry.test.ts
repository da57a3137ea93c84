import { expect, test } from "vitest"
import { makeListenerRegistry } from "./listener-registry.ts"

test("an emission reaches the listeners that were there when it began, in their order", () => {
  const registry = makeListenerRegistry<number>()
  const heard: Array<string> = []
  const late = (value: number) => heard.push(`late ${value}`)
  registry.add((value) => {
    heard.push(`first ${value}`)
    removeSecond()
    registry.add(late)
  })
  const removeSecond = registry.add((value) => heard.push(`second ${value}`))
  registry.emit(1)
  registry.emit(2)
  expect(heard).toEqual(["first 1", "second 1", "first 2", "late 2"])
})
