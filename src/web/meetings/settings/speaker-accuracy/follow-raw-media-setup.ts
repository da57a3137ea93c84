import { Effect, Schedule } from "effect"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import {
  RawMediaPlatform,
  RawMediaSetupLock,
  RawMediaSetupResponse,
  RawMediaStatusChangedPayload,
  RawMediaStatuses,
} from "#contract/capture/raw-media.ts"
import type { DesktopBridgeClient } from "#web/base/desktop-bridge-client.ts"
import type { SetupContext, SetupRow } from "./speaker-accuracy-row-model.ts"

export const RAW_MEDIA_REFUSAL_MS = 10_000
export const RAW_MEDIA_STARTED_NOTE_MS = 15_000
const SEED_RETRY_MS = 1000

export interface SetupState extends Pick<SetupContext, "loadFailed" | "lockHolder"> {
  readonly rows: ReadonlyArray<SetupRow>
}

export const UNKNOWN_SETUP: SetupState = {
  rows: RawMediaPlatform.literals.map((platform) => ({
    platform,
    status: null,
    refusal: null,
    isRequesting: false,
    note: null,
  })),
  loadFailed: false,
  lockHolder: null,
}

const REJECTED: RawMediaSetupResponse = { status: "refused", reason: "rejected_request" }

interface Listeners {
  readonly onChange: (state: SetupState) => void
  /** Called before the pushed status is applied. */
  readonly onStatusPush: (platform: RawMediaPlatform) => void
}

/** Mirrors the main process's statuses and setup lock until `stop`. A push is always newer than an answer on its way. */
export const followRawMediaSetup = (bridge: DesktopBridgeClient, { onChange, onStatusPush }: Listeners) => {
  let state = UNKNOWN_SETUP
  let wasLockPushed = false
  /** What each row waits for, a request's answer or a message's expiry, as the function that gives it up. */
  const waits = new Map<RawMediaPlatform, () => void>()

  const update = (change: Partial<SetupState>) => onChange((state = { ...state, ...change }))
  const rowOf = (platform: RawMediaPlatform) => state.rows.find((row) => row.platform === platform)!
  const updateRow = (platform: RawMediaPlatform, change: Partial<SetupRow>) =>
    update({ rows: state.rows.map((row) => (row.platform === platform ? { ...row, ...change } : row)) })

  const runSetup = Effect.fnUntraced(function* (platform: RawMediaPlatform) {
    updateRow(platform, { refusal: null, isRequesting: true, note: null })
    const answer = yield* bridge.invoke(IpcChannel.RawMediaRequestSetup, { platform }, RawMediaSetupResponse).pipe(
      Effect.tapError((error) =>
        Effect.sync(() => console.warn("Raw Media setup request failed", { platform, error })),
      ),
      Effect.orElseSucceed(() => REJECTED),
    )
    const refusal = answer.status === "refused" ? answer.reason : null
    updateRow(platform, { isRequesting: false, refusal, note: refusal ? null : "started" })
    yield* Effect.sleep(refusal ? RAW_MEDIA_REFUSAL_MS : RAW_MEDIA_STARTED_NOTE_MS)
    updateRow(platform, { refusal: null, note: null })
  })

  const applyStatus = ({ platform, status }: RawMediaStatusChangedPayload) => {
    const { isRequesting, note } = rowOf(platform)
    const isOwnChange = isRequesting || note === "started" || state.lockHolder === platform
    waits.get(platform)?.()
    onStatusPush(platform)
    updateRow(platform, {
      status,
      refusal: null,
      isRequesting: false,
      note: status === "granted" && isOwnChange ? "granted" : null,
    })
  }

  const seedLock = Effect.map(bridge.invoke(IpcChannel.RawMediaGetSetupLock, {}, RawMediaSetupLock), ({ holder }) => {
    if (!wasLockPushed) update({ lockHolder: holder })
  })

  const seedStatuses = bridge.invoke(IpcChannel.RawMediaGetStatus, {}, RawMediaStatuses).pipe(
    Effect.retry({ times: 1, schedule: Schedule.spaced(SEED_RETRY_MS) }),
    Effect.match({
      onSuccess: (statuses) =>
        update({ rows: state.rows.map((row) => ({ ...row, status: row.status ?? statuses[row.platform] })) }),
      onFailure: (error) => {
        console.warn("Raw Media status seed failed", { error })
        update({ loadFailed: true })
      },
    }),
  )

  const endings = [
    bridge.on(IpcChannel.RawMediaStatusChanged, RawMediaStatusChangedPayload, applyStatus),
    bridge.on(IpcChannel.RawMediaSetupLockChanged, RawMediaSetupLock, ({ holder }) => {
      wasLockPushed = true
      update({ lockHolder: holder })
    }),
    // Without the lock's holder nothing is blocked here, and the main process still refuses a second setup.
    Effect.runCallback(Effect.ignore(seedLock)),
    Effect.runCallback(seedStatuses),
  ]

  return {
    requestSetup: (platform: RawMediaPlatform): void => {
      if (rowOf(platform).isRequesting) return
      waits.get(platform)?.()
      waits.set(platform, Effect.runCallback(runSetup(platform)))
    },
    clearRefusals: (): void => state.rows.forEach(({ platform }) => updateRow(platform, { refusal: null })),
    stop: (): void => [...endings, ...waits.values()].forEach((end) => end()),
  }
}
