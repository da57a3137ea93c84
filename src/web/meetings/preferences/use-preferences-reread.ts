import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { MEETING_CALL_PREFERENCES_KEYS, notifySettingsChanged } from "#web/desktop/settings/use-desktop-settings.ts"

const reread = (): void => {
  invalidateKeys(MEETING_CALL_PREFERENCES_KEYS)
  notifySettingsChanged() // The tray shows some of them too.
}

/**
 * No event announces settings that were changed in another window or on another computer, so they are read again on
 * focus. Mounted once, by the shell.
 */
export const usePreferencesReread = (): void => useRereadOnFocus(reread)
