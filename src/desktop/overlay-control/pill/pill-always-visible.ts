import type { Effect } from "effect"
import { makeSettingMirror, type SettingMirror } from "../setting-mirror.ts"

export type PillAlwaysVisible = Pick<SettingMirror<boolean>, "refresh" | "reset">

/** Caches the user's setting that keeps the pill on screen even while the main window is shown. */
export const makePillAlwaysVisible = (deps: {
  readonly readSetting: Effect.Effect<boolean, unknown>
  readonly onChange: (enabled: boolean) => void
}): PillAlwaysVisible =>
  makeSettingMirror({ ...deps, initial: false, failureText: "Failed to refresh pill always-visible setting" })
