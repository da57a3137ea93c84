import type { Effect } from "effect"
import { makeSettingMirror, type SettingMirror } from "../setting-mirror.ts"

export interface OverlayCaptureVisibility extends Pick<SettingMirror<boolean>, "refresh" | "reset"> {
  readonly isVisible: () => boolean
}

/** Whether overlay windows may appear in screen captures. They may not until the user's setting has been read. */
export const makeOverlayCaptureVisibility = (options: {
  readonly readSetting: Effect.Effect<boolean, unknown>
  readonly onChange?: () => void
}): OverlayCaptureVisibility => {
  const { current, ...mirror } = makeSettingMirror({
    ...options,
    initial: false,
    failureText: "Failed to refresh overlay capture visibility",
  })
  return { isVisible: current, ...mirror }
}
