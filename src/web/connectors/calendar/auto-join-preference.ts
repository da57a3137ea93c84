import type { AutoJoinMode } from "#web/api/calls/auto-join.ts"
import { CallBotsGroup } from "#web/api/calls/call-bots-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { MEETING_CALL_PREFERENCES_KEYS as reactivityKeys } from "#web/desktop/settings/use-desktop-settings.ts"

export const autoJoinPreferenceQuery = ApiClient.query(CallBotsGroup, "getAutoJoinPreference", { reactivityKeys })

const setAutoJoinPreferenceMutation = ApiClient.mutation(CallBotsGroup, "setAutoJoinPreference")

/** The preference is read again afterwards, and so is how each meeting will be recorded. */
export const saveAutoJoinMode = (mode: AutoJoinMode) =>
  setAutoJoinPreferenceMutation({ payload: { mode }, reactivityKeys })
