import { detectMeetingPlatform, isMeetingPlatformLink } from "#contract/meeting-link/platforms.ts"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING, LINK_UNDERLINE } from "#design-system/styles/shared-classes.ts"
import { MeetingPlatformGlyph } from "./meeting-platform-glyph.tsx"

const LOOK = "inline-flex items-center gap-1.5 type-helper whitespace-nowrap"

/** Anybody can put a link into a calendar invitation, so only that of a known platform can be followed. */
export const JoinCallLink = ({ link }: { readonly link: string }) => {
  const glyph = <MeetingPlatformGlyph platform={detectMeetingPlatform(link)} />
  if (!isMeetingPlatformLink(link)) return <span className={cn(LOOK, "text-muted-foreground")}>{glyph}Join call</span>
  return (
    <a
      href={link}
      target="_blank"
      rel="noopener noreferrer"
      className={cn(LOOK, "group/link rounded text-link", FOCUS_RING)}
    >
      {glyph}
      <span className={LINK_UNDERLINE}>Join call</span>
    </a>
  )
}
