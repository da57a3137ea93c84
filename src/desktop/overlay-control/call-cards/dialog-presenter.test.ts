import { Effect } from "effect"
import { expect, it } from "vitest"
import { MINUTE, SECOND } from "../meetings.fixture.ts"
import { makeTestOverlay } from "../windows/overlay.fixture.ts"
import { toastPayload } from "../windows/toast-payload.ts"
import { makeDialogPresenter } from "./dialog-presenter.ts"

const setUp = () => {
  const test = makeTestOverlay()
  const { presenter, settleActiveAdHoc } = makeDialogPresenter(test)
  const answers: Array<boolean> = []
  return {
    ...test,
    settleActiveAdHoc,
    answers,
    ask: (title: string | null = null) =>
      test.runFork(Effect.map(presenter.showAdHocPrompt(title), ({ accepted }) => answers.push(accepted))),
    outcomes: () => test.logged("Ad-hoc prompt settled").map(({ annotations }) => annotations["outcome"]),
  }
}
type Test = ReturnType<typeof setUp>

const showNotice = ({ overlay, run }: Test) => run(overlay.show(toastPayload("stop_failed", {})))

it.each<[string, (test: Test, waiting: ReturnType<Test["ask"]>) => unknown, Array<boolean>, string | null]>([
  ["accepted", ({ overlay }) => overlay.currentCallCardOwner()?.accept(), [true], null],
  ["declined", ({ overlay }) => overlay.currentCallCardOwner()?.close(), [false], null],
  ["declined", ({ settleActiveAdHoc }) => settleActiveAdHoc(false), [false], null],
  ["timed_out", ({ advance }) => advance(5 * MINUTE), [false], null],
  ["interrupted", (_test, waiting) => waiting.interruptUnsafe(), [], null],
])("settles as %s, once", async (outcome, act, answers, variantLeft) => {
  const test = setUp()
  const waiting = test.ask()
  const owner = test.overlay.currentCallCardOwner()
  await act(test, waiting)
  await test.advance(0)
  expect([test.answers, test.overlay.currentToastVariant()]).toEqual([answers, variantLeft])

  await showNotice(test)
  expect(owner?.accept()).toBe(false)
  await test.advance(10 * MINUTE)
  expect([test.outcomes(), test.overlay.currentToastVariant()]).toEqual([[outcome], "stop_failed"])
})

it("replaces the prompt by a second one, which has five minutes of its own", async () => {
  const { advance, answers, ask, outcomes, overlay } = setUp()
  ask("First")
  await advance(4 * MINUTE)
  ask("Second")
  await advance(4 * MINUTE)
  expect([answers, outcomes(), overlay.currentCallCard()?.title]).toEqual([[false], ["superseded"], "Second"])
})

it("waits behind another toast for its answer, but not longer than its five minutes", async () => {
  const test = setUp()
  const { advance, answers, ask, outcomes, overlay } = test
  ask("Call")
  await advance(4 * MINUTE)
  await showNotice(test)
  overlay.dismiss()
  await advance(250)
  expect([answers, overlay.currentCallCard()?.title]).toEqual([[], "Call"])
  await advance(MINUTE - 3 * SECOND)
  await showNotice(test)
  await advance(3 * SECOND)
  expect([answers, outcomes(), overlay.currentToastVariant()]).toEqual([[false], ["timed_out"], "stop_failed"])
})

it("goes on asking while its window fails, and never appears when it settled while that loaded", async () => {
  const { advance, alive, answers, ask, overlay, settleActiveAdHoc, world } = setUp()
  world.failingLoads = 100
  ask("Call")
  await advance(6 * MINUTE)
  world.failingLoads = 0
  await advance(10 * SECOND)
  expect([answers, overlay.currentCallCard()?.title]).toEqual([[], "Call"])

  world.loadMs = 100
  ask()
  settleActiveAdHoc(true)
  await advance(250)
  expect([answers, alive()]).toEqual([[false, true], []])
})
