import { Effect } from "effect"
import { expect, it } from "vitest"
import { makeTestRuntime } from "../common/test-runtime.fixture.ts"
import { MINUTE } from "./meetings.fixture.ts"
import { makeSettingMirror } from "./setting-mirror.ts"

const OFFLINE = Effect.fail("offline")
const slowly = (value: string) => Effect.delay(Effect.succeed(value), 100)

/** A mirror of a text, to which saves append. The reads give these answers, and then the stored value. */
const setUp = (...answers: Array<Effect.Effect<string, string>>) => {
  const time = makeTestRuntime()
  const backend = { stored: "", saves: [] as Array<string>, failing: false }
  const shown: Array<string> = []
  const mirror = makeSettingMirror({
    initial: "",
    readSetting: Effect.suspend(() => answers.shift() ?? Effect.succeed(backend.stored)),
    failureText: "Failed to read",
    onChange: (value) => shown.push(value),
  })
  const save = (letter: string) =>
    time.runFork(
      mirror.save({
        change: (value) => value + letter,
        request: Effect.suspend(() => {
          backend.saves.push(letter)
          if (backend.failing) return Effect.delay(OFFLINE, 50)
          return Effect.delay(
            Effect.sync(() => void (backend.stored += letter)),
            50,
          )
        }),
        onSaved: () => {},
        failureText: "Failed to save",
      }),
    )
  return { ...time, backend, shown, mirror, save, read: () => time.runFork(mirror.refresh) }
}

it("ignores an answer that arrives after that of a later read", async () => {
  const { advance, read, shown } = setUp(slowly("old"), Effect.succeed("new"))
  read()
  read()
  await advance(100)
  expect(shown).toEqual(["new"])
})

it("keeps the value when a read fails", () => {
  const { logged, mirror, read } = setUp(Effect.succeed("a"), OFFLINE)
  read()
  read()
  expect([mirror.current(), logged("Failed to read").length]).toEqual(["a", 1])
})

it("shows a change at once, and doesn't let a read from before its save undo it", async () => {
  const { advance, backend, mirror, read, save, shown } = setUp(slowly("old"), OFFLINE)
  read()
  save("a")
  save("b")
  expect(mirror.current()).toBe("ab")
  await advance(150)
  expect([backend.saves, shown]).toEqual([
    ["a", "b"],
    ["a", "ab"],
  ])
})

it("shows what is stored after a failed save", async () => {
  const { advance, backend, mirror, save } = setUp()
  Object.assign(backend, { stored: "changed elsewhere", failing: true })
  save("a")
  await advance(50)
  expect(mirror.current()).toBe("changed elsewhere")
})

it("neither shows nor sends anything of a user who has signed out", async () => {
  const { advance, backend, mirror, read, save } = setUp(OFFLINE, slowly("mara's"))
  save("a")
  save("b")
  read()
  read()
  mirror.reset()
  await advance(MINUTE)
  expect([mirror.current(), backend.saves]).toEqual(["", ["a"]])
})
