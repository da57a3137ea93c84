import type { MeetingPlatform } from "#contract/meetings/meeting-platform.ts"
import { Icon } from "#design-system/icons/icon.tsx"

const GLYPH_SIZE = 14
const ARROW = { light: "ph:arrow-up-right", dark: "ph:arrow-up-right" }

export const PROVIDER_GLYPHS: Readonly<Record<MeetingPlatform, { readonly light: string; readonly dark: string }>> = {
  zoom: { light: "orvo-meeting:zoom-logo", dark: "orvo-meeting:zoom" },
  google_meet: { light: "orvo-meeting:google-meet-logo", dark: "orvo-meeting:google-meet" },
  microsoft_teams: { light: "orvo-meeting:microsoft-teams-logo", dark: "orvo-meeting:microsoft-teams" },
  webex: { light: "orvo-meeting:webex", dark: "orvo-meeting:webex" },
  goto_meeting: ARROW,
  unknown: ARROW,
}

export const MeetingPlatformGlyph = ({ platform }: { readonly platform: MeetingPlatform }) => {
  const glyphs = PROVIDER_GLYPHS[platform]
  if (glyphs === ARROW) return <Icon icon={ARROW.light} width={GLYPH_SIZE} />
  const mark = <Icon icon={glyphs.dark} width={GLYPH_SIZE} className="text-foreground" />
  if (glyphs.light === glyphs.dark) return mark
  return (
    <>
      <span data-provider-glyph="logo" className="[display:var(--display-provider-logo)]">
        <Icon icon={glyphs.light} width={GLYPH_SIZE} />
      </span>
      <span data-provider-glyph="mark" className="[display:var(--display-provider-mark)]">
        {mark}
      </span>
    </>
  )
}
