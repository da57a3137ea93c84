import type { Effect } from "effect"
import { makeSettingMirror, type SettingMirror } from "../setting-mirror.ts"

export interface OverlayCaptureVisibility extends Omit<SettingMirror, "isOn"> {
  readonly isVisible: () => boolean
}

/** Whether overlay windows may appear in screen captures. Until the user's setting says so, they may not. */
export const makeOverlayCaptureVisibility = ({
  readSetting,
}: {
  readonly readSetting: Effect.Effect<boolean, unknown>
}): OverlayCaptureVisibility => {
  const { isOn, ...mirror } = makeSettingMirror({
    readSetting,
    failureText: "Failed to refresh overlay capture visibility",
  })
  return { isVisible: isOn, ...mirror }
}
