import { useId } from "react"
import type { RawMediaPlatform } from "#contract/capture/raw-media.ts"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { SETTING_CLASSES, SettingTitle } from "../setting-controls.tsx"
import { SpeakerAccuracyRow } from "./speaker-accuracy-row.tsx"
import { useRawMediaSetup } from "./use-raw-media-setup.ts"

export const SpeakerAccuracySection = ({ platforms }: { readonly platforms: ReadonlyArray<RawMediaPlatform> }) => {
  const { isSupported, registerRow, requestSetup, rows } = useRawMediaSetup()
  const titleId = useId()
  if (!isSupported) return null
  return (
    <section aria-labelledby={titleId} className={cn(SETTING_CLASSES, "pb-6")}>
      <SettingTitle id={titleId} isBeta>
        Speaker accuracy
      </SettingTitle>
      <FieldNote className="mt-1 text-pretty">
        Separates each participant's audio to improve speaker attribution. Run setup when you're not in a meeting.
      </FieldNote>
      <div className="mt-3 divide-y divide-border-subtle rounded border">
        {rows
          .filter(({ platform }) => platforms.includes(platform))
          .map((row) => (
            <SpeakerAccuracyRow key={row.platform} ref={registerRow(row.platform)} row={row} onRequest={requestSetup} />
          ))}
      </div>
    </section>
  )
}
