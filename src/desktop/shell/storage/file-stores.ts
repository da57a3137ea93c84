import { Schema } from "effect"
import {
  OverlayError,
  RecordingNoticeGuardError,
  ScreenRecordingPromptError,
  WindowError,
} from "#contract/shell/desktop-errors.ts"
import { AppearanceChoice, Theme } from "#contract/shell/desktop-preferences.ts"
import { ScreenRecordingPromptState } from "#contract/capture/permissions.ts"
import { PillPosition, WindowState } from "#contract/shell/window-geometry.ts"
import { type FileSystem, PRIVATE_FILE_MODE } from "../../platform/file-system.ts"
import { type JsonArrayStore, makeJsonArrayStore } from "./json-array-store.ts"
import { type JsonFileStore, makeJsonFileStore, type StoreErrorContext } from "./json-file-store.ts"
import { RecordingNoticeEntry } from "./persisted-entries.ts"

export const StoredAppearance = Schema.Struct({ theme: Theme, choice: Schema.optionalKey(AppearanceChoice) })
export type StoredAppearance = typeof StoredAppearance.Type

export type WindowStateStore = JsonFileStore<WindowState, WindowError>
export type PillPositionStore = JsonFileStore<PillPosition, OverlayError>
export type AppearanceStore = JsonFileStore<StoredAppearance, WindowError>
export type ScreenRecordingPromptStore = JsonFileStore<ScreenRecordingPromptState, ScreenRecordingPromptError>
export type RecordingNoticeStore = JsonArrayStore<RecordingNoticeEntry, RecordingNoticeGuardError>

const failureText = (subject: string, { cause, op }: StoreErrorContext): string =>
  `${subject} ${op} failed: ${cause.message}`

export const arrayStoreFailureText = (storeName: string, context: StoreErrorContext): string =>
  context.op === "encode"
    ? `${storeName}: failed to encode entries: ${context.cause.message}`
    : failureText(`${storeName}:`, context)

export const makeJsonFileStateStore = (fs: FileSystem, path: string): WindowStateStore =>
  makeJsonFileStore({
    fs,
    path,
    schema: WindowState,
    corruptFileLogLabel: "WindowManager: persisted state unreadable, discarding",
    mapError: (context) =>
      new WindowError({
        message:
          context.op === "encode"
            ? `WindowManager: failed to encode state: ${context.cause.message}`
            : failureText("WindowManager: state", context),
      }),
  })

export const makeJsonFilePillPositionStore = (fs: FileSystem, path: string): PillPositionStore =>
  makeJsonFileStore({
    fs,
    path,
    schema: PillPosition,
    corruptFileLogLabel: "Pill position unreadable, discarding",
    mapError: (context) => new OverlayError({ kind: "storage", message: failureText("Pill position", context) }),
  })

export const makeJsonFileAppearanceStore = (fs: FileSystem, path: string): AppearanceStore =>
  makeJsonFileStore({
    fs,
    path,
    schema: StoredAppearance,
    corruptFileLogLabel: "Appearance unreadable, discarding",
    mapError: (context) => new WindowError({ message: failureText("Appearance", context) }),
  })

export const makeJsonFileScreenRecordingPromptStore = (fs: FileSystem, path: string): ScreenRecordingPromptStore =>
  makeJsonFileStore({
    fs,
    path,
    schema: ScreenRecordingPromptState,
    corruptFileLogLabel: "Screen recording prompt marker unreadable, discarding",
    mapError: (context) =>
      new ScreenRecordingPromptError({ message: failureText("Screen recording prompt marker", context) }),
  })

export const makeJsonFileRecordingNoticeStore = (fs: FileSystem, path: string): RecordingNoticeStore =>
  makeJsonArrayStore({
    fs,
    path,
    itemSchema: RecordingNoticeEntry,
    mode: PRIVATE_FILE_MODE,
    corruptEntryLogLabel: "recording notice guard: corrupt persisted entry",
    mapError: (context) =>
      new RecordingNoticeGuardError({ message: arrayStoreFailureText("recording notice guard store", context) }),
  })
