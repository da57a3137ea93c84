import { Effect } from "effect"
import type { DesktopSettingsUpdates } from "#contract/shell/desktop-settings.ts"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { DesktopSettingsGroup } from "#web/api/desktop/desktop-settings-group.ts"
import { optimisticChange } from "#web/api/hooks/optimistic.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import type { Backoff } from "#web/api/streams/retry-policy.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"

/** Named by every write that changes how meetings are recorded. */
export const MEETING_CALL_PREFERENCES_KEYS = ["meeting-call-preferences"] as const

/**
 * For reads that no screen offers to try again, but without which nothing is recorded. The app often starts with the
 * computer, before the network is up.
 */
export const RECORDING_READ_RETRY: Backoff = { firstMs: 1000, maxMs: 60_000 }

const SAVE_ERROR = new Error("Failed to update desktop settings")

const reactivityKeys = MEETING_CALL_PREFERENCES_KEYS
const desktopSettingsQuery = ApiClient.query(DesktopSettingsGroup, "getDesktopSettings", { rereadOnFocus: true })

const sendUpdates = (payload: DesktopSettingsUpdates) =>
  ApiClient.mutation(DesktopSettingsGroup, "updateDesktopSettings")({ payload, reactivityKeys })

const sendMigration = () => ApiClient.mutation(DesktopSettingsGroup, "applyMigration")({ reactivityKeys })

export const useDesktopSettings = (enabled = true) => {
  const query = enabled ? desktopSettingsQuery : null
  const { data, error, isLoading, refresh } = useQuery(query, { retry: RECORDING_READ_RETRY })
  const update = useWrite(sendUpdates, {
    optimistic: (updates) => optimisticChange(desktopSettingsQuery, (settings) => ({ ...settings, ...updates })),
  })
  const migration = useWrite(sendMigration, { reread: refresh })
  return {
    // Whether a call is recorded is never decided from settings that may be out of date.
    settings: error === null ? (data ?? null) : null,
    isLoading,
    unavailable: error !== null,
    error,
    isSaving: update.isPending || migration.isPending,
    saveError: update.error === null ? null : SAVE_ERROR,
    updateSettings: async (updates: DesktopSettingsUpdates): Promise<boolean> => (await update.run(updates)).ok,
    applyMigration: async (): Promise<boolean> => (await migration.run()).ok,
    refresh,
  }
}

/** After a save, so that the main process reads the settings again. The save itself has succeeded either way. */
export const notifySettingsChanged = (): void =>
  void Effect.runFork(Effect.ignore(getDesktopBridge().invoke(IpcChannel.SettingsChanged, {}, EmptyPayload)))
