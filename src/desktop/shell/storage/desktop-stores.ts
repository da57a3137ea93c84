import { join } from "node:path"
import type { Schema } from "effect"
import { type FileSystem, FileSystemError, PRIVATE_FILE_MODE } from "../../platform/file-system.ts"
import {
  arrayStoreFailureText,
  makeJsonFileAppearanceStore,
  makeJsonFilePillPositionStore,
  makeJsonFileRecordingNoticeStore,
  makeJsonFileScreenRecordingPromptStore,
  makeJsonFileStateStore,
} from "./file-stores.ts"
import { type JsonArrayStore, makeJsonArrayStore } from "./json-array-store.ts"
import {
  ActiveSessionMarker,
  PersistedChatNoticeAuditEntry,
  PersistedConsentAuditEntry,
  PersistedSessionEndEntry,
  RefusedCall,
} from "./persisted-entries.ts"

/**
 * The stores of all JSON files in the user-data folder. Creating them touches no file, because a second launch gets
 * this far before the single-instance lock ends it.
 */
export const makeDesktopStores = (fs: FileSystem, userDataFolder: string) => {
  const at = (file: string) => join(userDataFolder, file)
  const entryStore = <A>(
    itemSchema: Schema.Codec<A, unknown>,
    { file, name, owner = name }: { readonly file: string; readonly name: string; readonly owner?: string },
  ): JsonArrayStore<A> =>
    makeJsonArrayStore({
      fs,
      path: at(file),
      itemSchema,
      mode: PRIVATE_FILE_MODE,
      corruptEntryLogLabel: `${owner}: corrupt persisted entry`,
      mapError: (context) => new FileSystemError({ message: arrayStoreFailureText(name, context) }),
    })

  return {
    windowStateStore: makeJsonFileStateStore(fs, at("window-state.json")),
    pillPositionStore: makeJsonFilePillPositionStore(fs, at("pill-position.json")),
    appearanceStore: makeJsonFileAppearanceStore(fs, at("appearance.json")),
    screenRecordingPromptStore: makeJsonFileScreenRecordingPromptStore(fs, at("screen-recording-prompt.json")),
    recordingNoticeGuardStore: makeJsonFileRecordingNoticeStore(fs, at("recording-notice-guard.json")),
    consentAuditStore: entryStore(PersistedConsentAuditEntry, {
      file: "consent-audit-pending.json",
      name: "consent audit store",
      owner: "consent audit buffer",
    }),
    consentAuditParkedStore: entryStore(PersistedConsentAuditEntry, {
      file: "consent-audit-parked.json",
      name: "consent audit parked store",
    }),
    chatNoticeAuditStore: entryStore(PersistedChatNoticeAuditEntry, {
      file: "chat-notice-audit-pending.json",
      name: "chat notice audit store",
      owner: "chat notice audit buffer",
    }),
    chatNoticeAuditParkedStore: entryStore(PersistedChatNoticeAuditEntry, {
      file: "chat-notice-audit-parked.json",
      name: "chat notice audit parked store",
    }),
    sessionEndStore: entryStore(PersistedSessionEndEntry, {
      file: "session-end-pending.json",
      name: "session end store",
      owner: "session end buffer",
    }),
    refusedCallsStore: entryStore(RefusedCall, { file: "refused-calls.json", name: "refused calls store" }),
    sessionMarkerStore: entryStore(ActiveSessionMarker, {
      file: "active-session-marker.json",
      name: "session marker store",
      owner: "session marker",
    }),
  }
}
export type DesktopStores = ReturnType<typeof makeDesktopStores>
