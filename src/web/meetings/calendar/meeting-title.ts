import { truncateWithEllipsis } from "#web/api/content/display-text.ts"

export const NO_TITLE_TEXT = "(No title)"

/** Not U+200D, which holds emoji together. */
const INVISIBLE = /[\p{Cc}\u00AD\u061C\u200B\u200C\u200E\u200F\u2028-\u202E\u2060-\u2069\uFEFF]/gu

/** Whoever sends an invitation writes its title, and could otherwise hide or reverse the text around it. */
export const stripInvisibleCharacters = (text: string): string => text.replace(INVISIBLE, "")

export const displayMeetingTitle = (title: string): string => stripInvisibleCharacters(title).trim() || NO_TITLE_TEXT

/** A longer title would make the toast taller than a phone's screen. */
const TOAST_TITLE_LENGTH = 80

export const meetingTitleForToast = (title: string): string =>
  truncateWithEllipsis(displayMeetingTitle(title), TOAST_TITLE_LENGTH)
