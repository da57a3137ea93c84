import { Atom } from "effect/reactivity"
import {
  clearGoogleCalendarImportOwed,
  clearMicrosoftCalendarImportOwed,
  isGoogleCalendarImportOwed,
  isMicrosoftCalendarImportOwed,
  markGoogleCalendarImportOwed,
  markMicrosoftCalendarImportOwed,
} from "#web/base/auth/calendar-consent.ts"

const storedFlagAtom = (isSet: () => boolean, mark: () => void, clear: () => void) =>
  Atom.writable(isSet, (context, isOwed: boolean) => {
    if (isOwed) mark()
    else clear()
    context.setSelf(isOwed)
  })

export const googleCalendarImportOwedAtom = storedFlagAtom(
  isGoogleCalendarImportOwed,
  markGoogleCalendarImportOwed,
  clearGoogleCalendarImportOwed,
)

export const microsoftCalendarImportOwedAtom = storedFlagAtom(
  isMicrosoftCalendarImportOwed,
  markMicrosoftCalendarImportOwed,
  clearMicrosoftCalendarImportOwed,
)
