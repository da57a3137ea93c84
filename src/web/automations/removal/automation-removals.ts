/*
 * Tracks deletions that can be undone for a while, as pure steps over a map that one shared atom
 * holds. An entry moves from "turningOff" through "waiting" to "sending". Success then makes it
 * "removed", and failure takes it out of the map. A step that doesn't fit the current phase
 * returns the same map.
 */
import { Atom } from "effect/reactivity"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"

export const AUTOMATION_UNDO_MS = 5000

export interface AutomationRemoval {
  readonly id: AutomationId
  readonly name: string
  readonly wasEnabled: boolean
  /** "removed" stays, since an older answer may still list the automation. */
  readonly phase: "turningOff" | "waiting" | "sending" | "removed"
}

export type AutomationRemovals = ReadonlyMap<string, AutomationRemoval>

export const NO_REMOVALS: AutomationRemovals = new Map()

export const automationRemovalsAtom = Atom.keepAlive(Atom.make(NO_REMOVALS))

/**
 * False without an entry too, so it isn't the opposite of being removed.
 */
export const isNotRemoved = (removal: AutomationRemoval | undefined): boolean =>
  removal !== undefined && removal.phase !== "removed"

export const isRemovalUndoable = (removal: AutomationRemoval | undefined): boolean =>
  removal?.phase === "turningOff" || removal?.phase === "waiting"

export const putAutomationRemoval = (removals: AutomationRemovals, removal: AutomationRemoval): AutomationRemovals =>
  new Map(removals).set(removal.id, removal)

export const dropAutomationRemoval = (removals: AutomationRemovals, id: string): AutomationRemovals =>
  new Map([...removals].filter(([key]) => key !== id))

/**
 * The `!` holds because each caller has checked the entry's phase first.
 */
const inPhase = (removals: AutomationRemovals, id: string, phase: AutomationRemoval["phase"]) =>
  putAutomationRemoval(removals, { ...removals.get(id)!, phase })

// An answer may arrive after an undo or a flush has moved its entry on, so each step checks the phase it starts from.

export const markRemovalWaiting = (removals: AutomationRemovals, id: string): AutomationRemovals =>
  removals.get(id)?.phase === "turningOff" ? inPhase(removals, id, "waiting") : removals

/**
 * Also accepts "turningOff", so a flush needn't wait for that answer. A second call finds
 * "sending" and changes nothing.
 */
export const markRemovalSending = (removals: AutomationRemovals, id: string): AutomationRemovals =>
  isRemovalUndoable(removals.get(id)) ? inPhase(removals, id, "sending") : removals

export const applyRemovalResult = (removals: AutomationRemovals, id: string, ok: boolean): AutomationRemovals => {
  if (removals.get(id)?.phase !== "sending") return removals
  // Without its entry, an automation whose deletion failed is no longer marked as being deleted.
  return ok ? inPhase(removals, id, "removed") : dropAutomationRemoval(removals, id)
}
