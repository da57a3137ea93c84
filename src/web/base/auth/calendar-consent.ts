import { useSyncExternalStore } from "react"
import { readLocalStorageItem, removeLocalStorageItem, writeLocalStorageItem } from "../storage/browser-storage.ts"

/**
 * Whether a sign-in asked for access to the calendar, and whether that calendar still has to be imported ("owed"). The
 * flags are stored because they must survive the redirects of the sign-in.
 */
export type CalendarLoginProvider = "google" | "microsoft"

const storedFlag = (key: string, value: string, onChange?: () => void) => ({
  key,
  isSet: (): boolean => readLocalStorageItem(key, (stored) => stored === value) === true,
  mark: (): void => {
    writeLocalStorageItem(key, value)
    onChange?.()
  },
  clear: (): void => {
    removeLocalStorageItem(key)
    onChange?.()
  },
})

const owedListeners = new Set<() => void>()
const notifyOwedListeners = (): void => {
  for (const listener of [...owedListeners]) listener()
}

const connected = storedFlag("orvo.desktop.calendarConnected", "true")
const microsoftRefused = storedFlag("orvo.calendarAskRefused.microsoft", "refused")
const googleOwed = storedFlag("orvo.desktop.calendarImportOwed.google", "owed", notifyOwedListeners)
const microsoftOwed = storedFlag("orvo.desktop.calendarImportOwed.microsoft", "owed", notifyOwedListeners)

export const isDesktopCalendarConnected = connected.isSet
export const setDesktopCalendarConnected = (isConnected: boolean): void =>
  isConnected ? connected.mark() : connected.clear()

export const isMicrosoftCalendarAskRefused = microsoftRefused.isSet
export const markMicrosoftCalendarAskRefused = microsoftRefused.mark
export const clearMicrosoftCalendarAskRefused = microsoftRefused.clear

export const isGoogleCalendarImportOwed = googleOwed.isSet
export const markGoogleCalendarImportOwed = googleOwed.mark
export const clearGoogleCalendarImportOwed = googleOwed.clear

export const isMicrosoftCalendarImportOwed = microsoftOwed.isSet
export const markMicrosoftCalendarImportOwed = microsoftOwed.mark
export const clearMicrosoftCalendarImportOwed = microsoftOwed.clear

export const isCalendarImportOwed = (): boolean => googleOwed.isSet() || microsoftOwed.isSet()

export const clearCalendarImportsOwed = (): void => {
  googleOwed.clear()
  microsoftOwed.clear()
}

export const wantsCalendarScope = (provider: CalendarLoginProvider): boolean =>
  provider === "microsoft" || !connected.isSet()

export const shouldAskCalendarScope = (provider: CalendarLoginProvider): boolean =>
  !(provider === "microsoft" && microsoftRefused.isSet()) && wantsCalendarScope(provider)

/** Another page of this origin changed one of the "owed" flags. The key is null when it cleared the whole storage. */
const onStorage = ({ key }: StorageEvent): void => {
  if (!key || key === googleOwed.key || key === microsoftOwed.key) notifyOwedListeners()
}

export const subscribeCalendarImportOwed = (listener: () => void): (() => void) => {
  if (owedListeners.size === 0) window.addEventListener("storage", onStorage)
  owedListeners.add(listener)
  return () => {
    owedListeners.delete(listener)
    if (owedListeners.size === 0) window.removeEventListener("storage", onStorage)
  }
}

export const useCalendarImportOwed = (): boolean =>
  useSyncExternalStore(subscribeCalendarImportOwed, isCalendarImportOwed, () => false)

export interface CalendarConsentPolicy {
  readonly shouldRequest: (provider: CalendarLoginProvider) => boolean
  readonly onRequested: (provider: CalendarLoginProvider) => void
  readonly onSignOut: () => void
}

export const calendarConsentPolicy: CalendarConsentPolicy = {
  shouldRequest: shouldAskCalendarScope,
  onRequested: (provider) => {
    const [asked, other] = provider === "google" ? [googleOwed, microsoftOwed] : [microsoftOwed, googleOwed]
    other.clear()
    asked.mark()
  },
  onSignOut: () => {
    clearCalendarImportsOwed()
    connected.clear()
  },
}
