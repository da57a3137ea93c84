import { Effect } from "effect"
import { CurrentUser } from "#web/api/common/authorization.ts"
import type { DesktopSettings } from "#web/api/desktop/desktop-settings-wire.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import { serve } from "../serving.ts"
import { isoTime } from "../time.ts"

export const settingsHandlers = serve(DesktopShellGroup, ({ world }) => {
  const settings = Effect.map(world.preferences.ofCaller, (preferences) => preferences.settings)
  const change = (fields: Partial<DesktopSettings>) =>
    Effect.map(CurrentUser, ({ id }) => world.preferences.changeSettings(id, fields))
  /** Keeps the time of the first call. */
  const stamp = (field: "consentCardAckAt" | "migrationCompletedAt" | "onboardingAckAt") =>
    Effect.flatMap(settings, (held) => change({ [field]: held[field] ?? isoTime(world.now()) }))

  return {
    getDesktopSettings: () => settings,
    updateDesktopSettings: ({ payload }) => change(payload),
    recordOnboardingAck: () => stamp("onboardingAckAt"),
    recordConsentCardAck: () => stamp("consentCardAckAt"),
    recordFirstCloseTooltipShown: () => change({ firstCloseTooltipShown: true }),
    recordMigrationCompleted: () => stamp("migrationCompletedAt"),
    getMigrationCompleted: () => Effect.map(settings, (held) => ({ completed: held.migrationCompletedAt !== null })),
    getMigrationStatus: () =>
      Effect.map(world.preferences.ofCaller, ({ autoJoin }) => ({
        hasAutoJoin: autoJoin !== "off",
        autoJoinPolicy: autoJoin,
      })),
    // From here on the desktop app records, so no bot may join the same calls.
    applyMigration: Effect.fnUntraced(function* () {
      const preferences = yield* world.preferences.ofCaller
      preferences.autoJoin = "off"
      preferences.scheduledBots.clear()
      yield* stamp("migrationCompletedAt")
      return { ok: true }
    }),
  }
})
