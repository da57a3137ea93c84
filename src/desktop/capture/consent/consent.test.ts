/*
 * Tests the consent services with a fake backend, a simulated clock and a small model of the
 * screen. One group checks how overrides and settings combine into the mode of a meeting. The
 * other follows the consent card from the start of a capture through reading its state and loading
 * its window to its display. It interrupts that path at different moments, so the delays in the
 * tests decide which stage is hit.
 */
import { Effect } from "effect"
import { describe, expect, test } from "vitest"
import { type CallCardModel, consentCallCard } from "#contract/overlay/call-card.ts"
import type { NotificationOverlayVariant } from "#contract/overlay/overlay.ts"
import { makeTestRuntime } from "../../common/test-runtime.fixture.ts"
import type { PerMeetingOverrideResponse } from "../../shell/backend/api-answers.ts"
import { makeFakeBackend, refused } from "../pipeline/backend.fixture.ts"
import { makeConsentServices } from "../pipeline/consent-services.ts"

/**
 * Differs from the consent card only in its situation, which is what tells the code whose card is
 * on screen.
 */
const SCHEDULED_CARD: CallCardModel = { ...consentCallCard(), situation: "scheduled" }

const setUp = () => {
  const runtime = makeTestRuntime()
  const backend = makeFakeBackend()
  // Null means not yet acknowledged. Without it the card would be skipped in tests that expect it.
  backend.world.settings.consentCardAckAt = null
  // Tests change these fields directly to simulate what else is on screen, and the services read
  // them back through the functions below.
  const screen = {
    isCapturing: true,
    banner: [] as Array<unknown>,
    card: null as CallCardModel | null,
    variant: null as NotificationOverlayVariant | null,
  }
  const services = makeConsentServices(
    {
      apiClient: backend.api,
      runFork: runtime.runFork,
      rendererPush: { send: (_channel, payload) => void screen.banner.push(payload) },
      notifications: {
        // A toast's window takes a moment to load.
        notify: (_kind, { callCard }, options) =>
          void runtime.scheduleTimeout(() => options?.stillWanted?.() && (screen.card = callCard ?? null), 100),
      },
      overlay: {
        currentCallCard: () => screen.card,
        currentToastVariant: () => screen.variant,
        dismiss: () => void (screen.card = null),
      },
    },
    () => screen.isCapturing,
  )
  // The producer logs a reason whenever it skips the card, so this list shows both how often and
  // why that happened.
  const skipped = () => runtime.logged("card.skipped").map(({ annotations }) => annotations["reason"])
  return { ...runtime, ...services, backend, screen, skipped }
}
type Rig = ReturnType<typeof setUp>

describe("the mode of a meeting", () => {
  const MEETING = { id: "event", seriesId: "series" }
  // Names a different event, so it can match `MEETING` only through the series.
  const OFF_FOR_SERIES = {
    calendarEventId: "other",
    scope: "series",
    seriesId: "series",
    mode: "do_not_record",
  } as const

  // The second and third rows differ only in the option, which turns "do_not_record" into the
  // global "notetaker". In the last row the event's own override beats that of the series, and the
  // option leaves it alone.
  test.each<[ReadonlyArray<PerMeetingOverrideResponse>, boolean, string]>([
    [[], false, "notetaker"],
    [[OFF_FOR_SERIES], false, "do_not_record"],
    [[OFF_FOR_SERIES], true, "notetaker"],
    [[OFF_FOR_SERIES, { calendarEventId: "event", mode: "call_participant" }], true, "call_participant"],
  ])("follows its overrides (%#)", async (overrides, substituteDoNotRecordWithDefault, mode) => {
    const { backend, consent, run } = setUp()
    backend.world.overrides = [...overrides]
    expect(await run(consent.getEffectiveRecordingMode(MEETING, { substituteDoNotRecordWithDefault }))).toBe(mode)
  })

  test.each(["listPerMeetingOverrides", "getDesktopSettings"] as const)("is an error when %s fails", async (name) => {
    const { backend, consent, run } = setUp()
    backend.fail(name, refused(503))
    // The option is on to show that it replaces only a known "do_not_record". A failed read still
    // isn't answered with the global mode.
    const read = consent.getEffectiveRecordingMode(MEETING, { substituteDoNotRecordWithDefault: true })
    // `flip` swaps failure and success, so the error arrives as an ordinary value to compare.
    expect(await run(Effect.flip(read))).toMatchObject({ _tag: "ConsentError", message: "answered 503" })
  })
})

describe("the consent card", () => {
  test("comes with the banner, for the notetaker only, and is acknowledged at the backend", async () => {
    const { advance, backend, consent, consentCard, screen } = setUp()
    // The bot is a participant that others can see, so neither banner nor card may appear.
    consent.fireCallStartConsent({ mode: "call_participant" })
    await advance(100)
    expect(screen).toMatchObject({ banner: [], card: null })
    consent.fireCallStartConsent({ mode: "notetaker" })
    await advance(100)
    consent.fireCallEndedConsent("notetaker")
    // The end of the call hides the banner but leaves the card, which still waits for its
    // acknowledgement.
    expect(screen).toMatchObject({ banner: [{ visible: true }, { visible: false }], card: { situation: "consent" } })
    consentCard.acknowledge()
    expect(backend.sent("recordConsentCardAck")).toHaveLength(1)
  })

  // "unknown" covers a missing key as well as a failed read. In the second "call_card_displayed"
  // row, the other card arrives after 50 ms, while the window is still loading until 100 ms. It is
  // caught by the second check, just before display.
  test.each<[string, (rig: Rig) => unknown]>([
    ["acknowledged", ({ backend }) => (backend.world.settings.consentCardAckAt = "2026-01-01T00:00:00.000Z")],
    ["unknown", ({ backend }) => delete backend.world.settings.consentCardAckAt],
    ["unknown", ({ backend }) => backend.fail("getDesktopSettings", refused(500))],
    ["capture_inactive", ({ screen }) => (screen.isCapturing = false)],
    ["call_card_displayed", ({ screen }) => (screen.card = SCHEDULED_CARD)],
    ["call_card_displayed", ({ scheduleTimeout, screen }) => scheduleTimeout(() => (screen.card = SCHEDULED_CARD), 50)],
    ["recording_card_displayed", ({ screen }) => (screen.variant = "stop_failed")],
  ])("is skipped as %s (%#)", async (reason, arrange) => {
    const rig = setUp()
    arrange(rig)
    rig.consent.fireCallStartConsent({ mode: "notetaker" })
    await rig.advance(100)
    expect(rig.screen.card?.situation).not.toBe("consent")
    // Exactly one entry: the check before showing and the one after loading must not both report
    // the same skip.
    expect(rig.skipped()).toEqual([reason])
  })

  // Reading the state takes 1000 ms and loading the window another 100 ms. So 500 falls into the
  // read, 1050 into the loading, and at 2000 the card is on screen.
  test.each([
    { when: "its state is read", afterMs: 500, replacedBy: null },
    { when: "its window loads", afterMs: 1050, replacedBy: null },
    { when: "it is shown", afterMs: 2000, replacedBy: null },
    { when: "another card has taken its place", afterMs: 2000, replacedBy: SCHEDULED_CARD },
  ])("is removed when its start is rolled back while $when, but no other card is", async ({ afterMs, replacedBy }) => {
    const { advance, backend, consent, screen } = setUp()
    backend.slow("getDesktopSettings", 1000)
    consent.fireCallStartConsent({ mode: "notetaker" })
    await advance(afterMs)
    if (replacedBy) screen.card = replacedBy
    consent.fireCallStartFailedConsent("notetaker")
    // Gives a pending read or window time to finish. A card that ignored the rollback would appear
    // now.
    await advance(2000)
    expect(screen.card).toBe(replacedBy)
  })
})
