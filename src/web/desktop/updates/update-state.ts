/*
 * Keeps the update phase, the request flags and the remembered versions in a closure, and tells
 * listeners about changes. An event goes through dispatch to the reducer and its result through
 * patch, which replaces the state, updates the memory and sets the timer before listeners run.
 * Flags and mode can also be written with patch directly.
 */
import { Struct } from "effect"
import type { UpdateMode } from "#contract/shell/update.ts"
import { isForceUpgradeRaised } from "#web/api/client/force-upgrade.ts"
import { makeListenerSet } from "#web/base/listener-set.ts"
import {
  IDLE,
  NOTHING_REMEMBERED,
  readyVersionOf,
  reduceUpdatePhase,
  rememberVersions,
  type UpdateEvent,
  type UpdatePhase,
} from "./update-phase.ts"

export const UP_TO_DATE_NOTICE_MS = 3000

export interface UpdateStoreState {
  readonly phase: UpdatePhase
  readonly mode: UpdateMode | null
  readonly installing: boolean
  /** The last install was refused because a call is being recorded. */
  readonly installBlocked: boolean
  readonly retrying: boolean
  readonly managedInstalling: boolean
  readonly managedInstallBlocked: boolean
}

/** The phase with its memory and its one timer. `current()` stays the same object until something changes. */
export const makeUpdateState = () => {
  const commits = makeListenerSet()
  let remembered = NOTHING_REMEMBERED
  let upToDateTimer: ReturnType<typeof setTimeout> | undefined
  let state: UpdateStoreState = {
    phase: IDLE,
    mode: null,
    installing: false,
    installBlocked: false,
    retrying: false,
    managedInstalling: false,
    managedInstallBlocked: false,
  }

  const patch = (fields: Partial<UpdateStoreState>): void => {
    // Fields are compared by identity, so an event that gives back the old phase object emits
    // nothing.
    if (Struct.keys(fields).every((key) => fields[key] === state[key])) return
    const phaseBefore = state.phase
    state = { ...state, ...fields }
    // Must come before emit, because a listener may read readyVersion, which uses this memory.
    remembered = rememberVersions(remembered, state.phase)
    if (state.phase !== phaseBefore) {
      // A new phase ends the old countdown, so it can't expire a later UpToDate early.
      clearTimeout(upToDateTimer)
      if (state.phase._tag === "UpToDate") {
        upToDateTimer = setTimeout(() => dispatch({ _tag: "upToDateExpired" }), UP_TO_DATE_NOTICE_MS)
      }
    }
    commits.emit()
  }

  const dispatch = (event: UpdateEvent, fields: Partial<UpdateStoreState> = {}): void => {
    const context = { remembered, isForceUpgradeRaised: isForceUpgradeRaised() }
    // The phase comes last so that fields can't override it, and both reach listeners in one emit.
    patch({ ...fields, phase: reduceUpdatePhase(state.phase, event, context) })
  }

  return {
    current: () => state,
    readyVersion: () => readyVersionOf(state.phase, remembered),
    subscribe: commits.add,
    patch,
    dispatch,
  }
}

export type UpdateState = ReturnType<typeof makeUpdateState>
