// @vitest-environment happy-dom
import { act } from "@testing-library/react"
import { expect, test, vi } from "vitest"
import { SUNNIVA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { configurePage } from "#testing/page.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { bookingEndsAt } from "#web/api/onboarding/booking-clock.ts"
import type { OnboardingBookingWire } from "#web/api/onboarding/booking.ts"
import { bookingQuery } from "../takeover/use-setup-path.ts"
import { bookingDayLabel } from "./booking-times.ts"
import { installerDownloadUrl, installerPlatform } from "./installer-platform.ts"
import { startError } from "./manual-time-form.tsx"
import { useBookingPhase } from "./use-booking-phase.ts"
import { useBookingSave } from "./use-booking-save.ts"
import { useWebChoice } from "./use-web-choice.ts"

const MINUTE_MS = 60_000
const inHours = (hours: number) => new Date(Date.now() + hours * 60 * MINUTE_MS)
const bookingAt = (startsAt: Date) => ({ startsAt, joinUrl: "", source: "scheduler" as const })

test("a booking that is made during a save is saved next, and only its outcome shows", async () => {
  const onSaved = vi.fn<(booking: OnboardingBookingWire) => void>()
  const { controls, result } = await renderAppHook(() => useBookingSave(onSaved), { userId: SUNNIVA.id })
  const path = "/api/v1/human-led-onboarding/booking"
  const release = controls.hold({ method: "PUT", path })
  const [first, dropped, last] = [inHours(1), inHours(2), inHours(3)]
  for (const start of [first, dropped, last]) act(() => void result.current.save(bookingAt(start)))
  expect(result.current.state).toBe("recording")
  release()
  await until(() => result.current.state === "idle")
  const saved = controls.requestsTo(path).flatMap(({ body }) => (body ? JSON.parse(body).startsAt : []))
  expect(saved).toEqual([first.toISOString(), last.toISOString()])
  expect(onSaved.mock.calls).toEqual([[expect.objectContaining({ startsAt: last.toISOString() })]])
})

test("a booking and the choice of the web count as saved when only the answer was lost", async () => {
  const onSaved = vi.fn<(booking: OnboardingBookingWire) => void>()
  const { controls, result, world } = await renderAppHook(
    () => ({ booking: useBookingSave(onSaved), web: useWebChoice() }),
    { userId: SUNNIVA.id },
  )
  controls.addFault({ method: "PUT", path: /booking$/, drop: "answer" })
  controls.addFault({ method: "PUT", path: /setup-path$/, drop: "answer" })
  act(() => {
    void result.current.booking.save(bookingAt(inHours(1)))
    void result.current.web.choose()
  })
  await until(() => result.current.booking.state === "idle" && result.current.web.state === "idle")
  const { booking, setupPath } = world.onboarding.of(SUNNIVA.id)
  expect(onSaved).toHaveBeenCalledExactlyOnceWith(booking)
  expect(setupPath).toBe("web")
})

test("a booking that couldn't be saved is saved after a reload, but not after another", async () => {
  const onSaved = vi.fn<(booking: OnboardingBookingWire) => void>()
  const first = await renderAppHook(() => useBookingSave(onSaved), { userId: SUNNIVA.id })
  first.controls.addFault({ method: "PUT", path: /booking$/, refuse: { status: 503 }, times: 2 })
  act(() => void first.result.current.save(bookingAt(inHours(1))))
  await until(() => first.result.current.state === "failed")
  first.unmount()

  const { result } = await renderAppHook(() => useBookingSave(onSaved), first)
  await until(() => onSaved.mock.calls.length)
  expect(onSaved).toHaveBeenCalledExactlyOnceWith(first.world.onboarding.of(SUNNIVA.id).booking)
  expect([result.current.state, sessionStorage.length]).toEqual(["idle", 0])
})

test("a save times out after 15 seconds, and its late answer changes nothing", async () => {
  const onSaved = vi.fn<(booking: OnboardingBookingWire) => void>()
  const { controls, result } = await renderAppHook(() => useBookingSave(onSaved), { userId: SUNNIVA.id })
  const path = "/api/v1/human-led-onboarding/booking"
  const release = controls.hold({ method: "PUT", path })
  const advance = stopClock()
  act(() => void result.current.save(bookingAt(inHours(1))))
  await until(() => controls.requestsTo(path).length === 1)
  await advance(14_999)
  expect(result.current.state).toBe("recording")
  await advance(1)
  expect(result.current.state).toBe("failed")
  release()
  act(() => void result.current.retry())
  await until(() => result.current.state === "idle")
  expect(onSaved).toHaveBeenCalledOnce()
})

test("the call can be joined two minutes before its start by the backend's clock", async () => {
  const behindMs = 10 * MINUTE_MS
  const advance = stopClock()
  const backend = await connectToLocalBackend({ userId: SUNNIVA.id, now: () => Date.now() - behindMs })
  const startsAt = new Date(Date.now() - behindMs + 3 * MINUTE_MS).toISOString()
  const booking = { startsAt, endsAt: bookingEndsAt(startsAt), joinUrl: "", cancelUrl: "", source: "manual" as const }
  const { result } = await renderAppHook(() => ({ answer: useQuery(bookingQuery).data, ...useBookingPhase(booking) }), {
    backend,
  })
  await until(() => result.current.answer)
  await advance(MINUTE_MS - 1000)
  expect(result.current.phase).toBe("upcoming")
  await advance(1000)
  expect(result.current.phase).toBe("joinable")
})

test.each([
  [new Date("someday"), "unreadable"],
  [new Date("2026-03-10T08:16:00Z"), null],
  [new Date("2026-03-10T08:15:00Z"), "over"],
])("a session that starts at %s, seen at 9:00, is refused as %s", (start, error) => {
  expect(startError(start, Date.parse("2026-03-10T09:00:00Z"))).toBe(error)
})

test.each([
  ["2026-03-10T00:10", "Today"],
  ["2026-03-11T23:50", "Tomorrow"],
  [
    "2026-03-12T00:10",
    new Date("2026-03-12T00:10").toLocaleDateString([], { weekday: "long", month: "long", day: "numeric" }),
  ],
])("a call at %s is %s", (start, label) => {
  expect(bookingDayLabel(new Date(start), new Date("2026-03-10T12:00"))).toBe(label)
})

test.each([
  ["Mozilla/5.0 (Windows NT 10.0)", 0, undefined, "windows"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)", 0, "arm", "mac"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)", 0, undefined, "mac"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)", 0, "x86", "other"],
  ["Mozilla/5.0 (Macintosh; Intel Mac OS X 10_15_7)", 5, undefined, "other"],
  ["Mozilla/5.0 (iPhone; CPU iPhone OS 18 like Mac OS X)", 5, undefined, "other"],
  ["Mozilla/5.0 (X11; Linux x86_64)", 0, undefined, "other"],
])(
  "the installer for %s with %i touch points and architecture %s is for %s",
  (userAgent, maxTouchPoints, architecture, os) => {
    expect(installerPlatform({ userAgent, maxTouchPoints, architecture })).toBe(os)
  },
)

test.each([
  ["production", "mac", "https://files.test/download/mac"],
  ["development", "windows", "https://dev-files.test/download/win"],
] as const)("in %s the installer for %s is %s", (environment, os, url) => {
  configurePage({
    ENVIRONMENT: environment,
    DOWNLOAD_ORIGIN: "https://files.test",
    DEVELOPMENT_DOWNLOAD_ORIGIN: "https://dev-files.test",
  })
  expect(installerDownloadUrl(os)).toBe(url)
})
