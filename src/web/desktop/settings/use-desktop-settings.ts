import { useAtomRefresh, useAtomValue } from "@effect/atom-react"
import { Cause, Effect } from "effect"
import { AsyncResult, type Atom } from "effect/reactivity"
import type { DesktopSettingsUpdates } from "#contract/shell/desktop-settings.ts"
import { EmptyPayload } from "#contract/common/field-kinds.ts"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { useSave } from "#web/account/use-save.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { idleResultAtom } from "#web/api/client/reactivity.ts"
import { DesktopShellGroup } from "#web/api/desktop/desktop-shell-group.ts"
import { getDesktopBridge } from "#web/base/desktop-bridge-client.ts"

/** Named by every write that changes how meetings are recorded. */
export const MEETING_CALL_PREFERENCES_KEYS = ["meeting-call-preferences"] as const

const reactivityKeys = MEETING_CALL_PREFERENCES_KEYS
const desktopSettingsQuery = ApiClient.query(DesktopShellGroup, "getDesktopSettings", {})

const sendUpdates = (payload: DesktopSettingsUpdates) =>
  ApiClient.mutation(DesktopShellGroup, "updateDesktopSettings")({ payload, reactivityKeys })

const sendMigration = () => ApiClient.mutation(DesktopShellGroup, "applyMigration")({ reactivityKeys })

export const useDesktopSettings = (enabled = true) => {
  const query = enabled ? desktopSettingsQuery : idleResultAtom
  const result = useAtomValue<Atom.Type<typeof desktopSettingsQuery>>(query)
  const refresh = useAtomRefresh<unknown>(query)
  const update = useSave(sendUpdates, "Failed to update desktop settings", refresh)
  const migration = useSave<void>(sendMigration, "Failed to apply the migration", refresh)
  return {
    settings: AsyncResult.isSuccess(result) ? result.value : null,
    isLoading: AsyncResult.isInitial(result),
    unavailable: AsyncResult.isFailure(result),
    error: AsyncResult.isFailure(result) ? Cause.squash(result.cause) : null,
    isSaving: update.isSaving || migration.isSaving,
    saveError: update.error,
    updateSettings: update.save,
    applyMigration: migration.save,
    refresh,
  }
}

/** After a save, so that the main process reads the settings again. The save itself has succeeded either way. */
export const notifySettingsChanged = (): void =>
  void Effect.runFork(Effect.ignore(getDesktopBridge().invoke(IpcChannel.SettingsChanged, {}, EmptyPayload)))
