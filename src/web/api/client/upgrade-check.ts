/*
 * Turns a response with the upgrade status into a forced upgrade of the desktop app. The body is
 * decoded from JSON text, merged with the running app's version into details, and raised.
 */
import { Effect, Schema } from "effect"
import type { HttpClientResponse } from "effect/http"
import { toForceUpgradeDetails, UPGRADE_REQUIRED_STATUS, UpgradeRequiredBody } from "#contract/backend/force-upgrade.ts"
import { orvoDesktop } from "#web/base/desktop.ts"
import { raiseForceUpgrade } from "./force-upgrade.ts"

const decodeBody = Schema.decodeUnknownEffect(Schema.fromJsonString(UpgradeRequiredBody))

const withoutBody = (error: unknown): Effect.Effect<UpgradeRequiredBody> =>
  Effect.logWarning("Could not parse 426 upgrade body; raising force-upgrade with defaults", error).pipe(
    Effect.annotateLogs({ event: "desktop-force-upgrade-parse-failed" }),
    Effect.as({}),
  )

/** Only the desktop app can be too old. The caller can still read the response body after this has read it. */
export const checkUpgradeRequired = (response: HttpClientResponse.HttpClientResponse): Effect.Effect<void> =>
  Effect.suspend(() => {
    // Suspended, so the desktop bridge and the status are looked at on each run and not when the
    // effect is built.
    const desktop = orvoDesktop()
    if (!desktop || response.status !== UPGRADE_REQUIRED_STATUS) return Effect.void
    // The catch comes before the map, so a body that can't be read or decoded becomes `{}` and the
    // upgrade is still raised.
    return response.text.pipe(
      Effect.flatMap(decodeBody),
      Effect.catch(withoutBody),
      Effect.map((body) => raiseForceUpgrade(toForceUpgradeDetails(desktop.appVersion, body))),
    )
  })
