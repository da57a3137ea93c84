/*
 * Tests which keys survive decoding, and how long a claim ticket lasts under different settings.
 */
import { ConfigProvider, Duration, Effect } from "effect"
import { expect, test } from "vitest"
import { readAs } from "../common/decoding.fixture.ts"
import { AttributionBundle } from "./attribution-bundle.ts"
import { configuredAttributionWindows } from "../server/domain/attribution-domain.ts"
import { ClaimTicketRequest } from "./claim-ticket.ts"

test("a request can have any key, and decoding a bundle keeps the known ones", () => {
  const bundle = { gclid: "g", other: "o" }
  expect(readAs(ClaimTicketRequest, { bundle })).toEqual({ bundle })
  // `toEqual` would ignore a key whose value is undefined. The strict form proves that `other` is
  // gone.
  expect(readAs(AttributionBundle, bundle)).toStrictEqual({ gclid: "g" })
})

// Without settings, the window is the default of 7 days. The last row lowers only the freshness to
// 7, and a window of 7 isn't strictly less than that, so it fails.
test.each([
  [{}, 7],
  [{ MARKETING_ATTRIBUTION_CAPTURE_FRESHNESS_DAYS: "7", MARKETING_ATTRIBUTION_REDEMPTION_WINDOW_DAYS: "6" }, 6],
  [{ MARKETING_ATTRIBUTION_CAPTURE_FRESHNESS_DAYS: "7" }, "InvalidAttributionWindows"],
])("with the settings %j a ticket's days are %s", (env, expected) => {
  const days = configuredAttributionWindows.pipe(
    Effect.match({ onSuccess: ({ claimTicketTtl }) => Duration.toDays(claimTicketTtl), onFailure: ({ _tag }) => _tag }),
    Effect.provideService(ConfigProvider.ConfigProvider, ConfigProvider.fromUnknown(env)),
  )
  expect(Effect.runSync(days)).toBe(expected)
})
