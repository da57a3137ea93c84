import { invalidateKeys } from "#web/api/client/reactivity.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { MEETING_CALL_PREFERENCES_KEYS } from "#web/desktop/settings/use-desktop-settings.ts"

const reread = (): void => invalidateKeys(MEETING_CALL_PREFERENCES_KEYS)

/** No event announces an override made in another window, so they are read again on focus. Mounted once, by the shell. */
export const usePreferencesReread = (): void => useRereadOnFocus(reread)
