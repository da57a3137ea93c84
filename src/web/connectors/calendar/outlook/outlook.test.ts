// @vitest-environment happy-dom
import { Effect } from "effect"
import { expect, test } from "vitest"
import { renderAppHook } from "#testing/render-app.tsx"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { stopClock, until } from "#testing/time.ts"
import type { MicrosoftConnectAttempt } from "#web/api/calendar/microsoft-oauth.ts"
import { MICROSOFT_STATUS_DEFAULT } from "../use-calendar-connection-status.ts"
import { attemptRereadDelayMs } from "./attempt-reread.ts"
import { resolveApprovalGuidance } from "./outlook-guidance.ts"
import { withAttemptRetry } from "./use-microsoft-approval.ts"
import { useMicrosoftCalendarConnection } from "./use-microsoft-calendar-connection.ts"

const serverNow = "2026-03-05T10:00:00Z"
/**
 * A denied attempt without a denial, which by itself gives no guidance. The tests override the
 * fields they are about.
 */
const ATTEMPT: MicrosoftConnectAttempt = {
  state: "s",
  phase: "denied",
  returnPath: "/",
  expiresAt: serverNow,
  serverNow,
  settlesBy: null,
  watch: null,
  failure: null,
  denial: null,
}

// The rows follow the precedence in resolveApprovalGuidance: a denial of another kind beats a
// waiting request, an approval beats an organisation's denial, and approvalRequested on the denial
// decides between waiting and asking.
test.each([
  ["requested", { kind: "other", approvalRequested: false }, { kind: "failed" }],
  ["declined", null, { kind: "blocked" }],
  ["confirmed", { kind: "admin_required", approvalRequested: false }, { kind: "none" }],
  ["none", { kind: "approval_unclear", approvalRequested: false }, { kind: "request_approval", attemptState: "s" }],
  ["none", { kind: "admin_required", approvalRequested: true }, { kind: "waiting", requestedAt: null }],
] as const)("approval %s with the denial %o gives %o", (state, denial, guidance) => {
  const approval = { ...MICROSOFT_STATUS_DEFAULT.approval, state }
  expect(resolveApprovalGuidance({ approval, attempt: { ...ATTEMPT, denial } })).toEqual(guidance)
})

// The expected delay is the time left by the server's own clock plus a second: 30 s gives 31,000
// ms. Ten minutes is cut to 60,000, an unreadable time falls back to 2000, and without a settling
// time there is no reread.
test.each([
  ["2026-03-05T10:00:30Z", 31_000],
  ["2026-03-05T10:10:00Z", 60_000],
  ["soon", 2000],
  [null, null],
])("an attempt that settles by %s is read again after %s ms", (settlesBy, delayMs) => {
  expect(attemptRereadDelayMs({ serverNow, settlesBy })).toBe(delayMs)
})

test("the status is read again when a running attempt should have settled", async () => {
  const advance = stopClock()
  const backend = await connectToLocalBackend()
  // settlesBy equals serverNow, so no time is left, and the reread is still expected only after
  // 2000 ms.
  const body = { ...MICROSOFT_STATUS_DEFAULT, attempt: { ...ATTEMPT, phase: "exchanging", settlesBy: serverNow } }
  backend.controls.addFault({ path: /microsoft\/oauth\/status/, refuse: { status: 200, body } })
  const { result } = await renderAppHook(useMicrosoftCalendarConnection, { backend, props: { enabled: true } })
  await until(() => result.current.isConnecting)
  // One millisecond short of the delay no read is running. The last millisecond starts it, and the
  // backend's own status, with no exchange under way, ends isConnecting.
  await advance(1999)
  expect(result.current.isLoading).toBe(false)
  await advance(1)
  await until(() => !result.current.isConnecting)
})

// The pauses double from 500 ms: 500, 1000, 2000 and 4000 put the five tries at 0, 500, 1500, 3500
// and 7500. A request that never answers adds its 10 s limit to each step, so the second try
// starts at 10,000 + 500 and the last at 47,500. A not_found ends after one try.
test.each([
  ["not_found", Effect.fail({ _tag: "MicrosoftConnectAttemptNotFound" }), [0]],
  ["unreachable", Effect.fail({ _tag: "RequestError" }), [0, 500, 1500, 3500, 7500]],
  ["unreachable", Effect.never, [0, 10_500, 21_500, 33_500, 47_500]],
])("an attempt request that ends as %s is retried only while unreachable (%#)", async (kind, answer, times) => {
  const advance = stopClock()
  const [startedAt, tries] = [Date.now(), new Array<number>()]
  // The time is noted inside the effect, because a retry runs the whole effect again and so adds
  // an entry for each try.
  const request = Effect.andThen(
    Effect.sync(() => tries.push(Date.now() - startedAt)),
    answer as Effect.Effect<never, object>,
  )
  // Started before the clock moves and awaited after it. Flipping turns the expected failure into
  // a value, so the promise resolves with it. The slowest row ends at 57,500 ms, within the 60,000
  // advanced.
  const failure = Effect.runPromise(Effect.flip(withAttemptRetry(request)))
  await advance(60_000)
  expect([await failure, tries]).toEqual([{ kind }, times])
})
