import { Effect } from "effect"
import { expect, test } from "vitest"
import { AssistId } from "#contract/overlay/assist.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import { ApiClientError } from "./api-client-error.ts"
import { makeAssistRegistry } from "./assist-registry.ts"
import { makeAssistReporter } from "./assist-reporter.ts"

const MINUTE = 60_000
const LINK = "https://zoom.us/j/95512345678"

const reminder = (id: string, meetingLink: string | null = LINK) =>
  ({ calendarEventId: id, meetingLink, assistId: AssistId.make(id), surface: "call_card" }) as const

test("a capture takes the earliest reminder of its meeting, once, by any form of the link", () => {
  const registry = makeAssistRegistry()
  for (const entry of [reminder("no link", null), reminder("first"), reminder("second")]) {
    registry.registerPendingReminder(entry)
  }
  const links = [null, "https://zoom.us/j/95500000000", "https://halvorn.zoom.us/j/95512345678?pwd=x", LINK, LINK]
  expect(links.map((link) => registry.takeForSession(link)?.assistId)).toEqual([
    undefined,
    undefined,
    "first",
    "second",
    undefined,
  ])
})

test.each([
  [30 * MINUTE, { assistId: "a", assistType: "meeting_reminder", surface: "call_card" }],
  [30 * MINUTE + 1, null],
])("a reminder that is %i ms old", async (age, assist) => {
  const { advance, now } = makeTestRuntime()
  const registry = makeAssistRegistry({ now })
  registry.registerPendingReminder(reminder("a"))
  await advance(age)
  expect(registry.takeForSession(LINK)).toEqual(assist)
})

test.each([
  [1, 0],
  [2, 1],
])("a report that fails %i times is posted twice, in the background", async (failures, warnings) => {
  const { advance, logged, run } = makeTestRuntime()
  const posted: Array<unknown> = []
  const reporter = makeAssistReporter({
    api: {
      reportAssistEvent: (event) =>
        Effect.suspend(() =>
          posted.push(event) > failures
            ? Effect.succeed({ ok: true })
            : Effect.fail(new ApiClientError({ message: "no" })),
        ),
    },
  })
  const assistId = reporter.nextAssistId()
  await run(reporter.reportAttempted(assistId, "adhoc_call"))
  await advance(4999)
  expect(posted).toStrictEqual([{ assistId, assistType: "adhoc_call", kind: "attempted" }])
  await advance(MINUTE)
  expect([posted.length, logged("failed after retry — dropping: ").length]).toEqual([2, warnings])
})
