import { Duration, Result, Schema } from "effect"

export class InvalidAttributionWindows extends Schema.TaggedError<InvalidAttributionWindows>()(
  "InvalidAttributionWindows",
  { captureFreshnessMillis: Schema.Finite, redemptionWindowMillis: Schema.Finite },
) {}

/** The time limits that the backend and the public pages share. */
export interface AttributionWindows {
  /** How old a captured bundle may be when it is claimed. */
  readonly captureFreshness: Duration.Duration
  readonly redemptionWindow: Duration.Duration
  /** How long a claim ticket can be redeemed. */
  readonly claimTicketTtl: Duration.Duration
  /** How young an account must be to receive an attribution. */
  readonly accountAgeAcceptanceWindow: Duration.Duration
  /** How long a public page stores its first bundle. */
  readonly browserFirstTouchRetention: Duration.Duration
}

/**
 * A bundle that a page still stores must be fresh enough to claim, so the redemption window must be the shorter one.
 */
export const makeAttributionWindows = (
  captureFreshness: Duration.Duration,
  redemptionWindow: Duration.Duration,
): Result.Result<AttributionWindows, InvalidAttributionWindows> =>
  Duration.isLessThan(redemptionWindow, captureFreshness)
    ? Result.succeed({
        captureFreshness,
        redemptionWindow,
        claimTicketTtl: redemptionWindow,
        accountAgeAcceptanceWindow: redemptionWindow,
        browserFirstTouchRetention: redemptionWindow,
      })
    : Result.fail(
        new InvalidAttributionWindows({
          captureFreshnessMillis: Duration.toMillis(captureFreshness),
          redemptionWindowMillis: Duration.toMillis(redemptionWindow),
        }),
      )

const DEFAULT_CAPTURE_FRESHNESS = Duration.days(30)
const DEFAULT_REDEMPTION_WINDOW = Duration.days(7)

export const DEFAULT_ATTRIBUTION_WINDOWS = Result.getOrThrowWith(
  makeAttributionWindows(DEFAULT_CAPTURE_FRESHNESS, DEFAULT_REDEMPTION_WINDOW),
  ({ captureFreshnessMillis, redemptionWindowMillis }) =>
    new Error(
      `DEFAULT_REDEMPTION_WINDOW (${redemptionWindowMillis}ms) must be strictly less than DEFAULT_CAPTURE_FRESHNESS (${captureFreshnessMillis}ms)`,
    ),
)
