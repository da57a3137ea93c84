import { randomUUID } from "node:crypto"
import type { Types } from "effect"
import { AutomationId, RunId } from "#web/api/automations/automation-ids.ts"
import type { AutomationRun, AutomationRunFailureCode } from "#web/api/automations/automation-run.ts"
import type { Automation } from "#web/api/automations/automation.ts"
import type { Member } from "../connectors/connector-store.ts"
import type { StoreDeps } from "../events.ts"
import { type Owned, removeFrom } from "../ownership.ts"
import type { Subject } from "./subjects.ts"

/** The parts of an automation that the user can edit. */
export type Definition = Pick<
  Automation,
  "connectors" | "instructions" | "name" | "originThreadId" | "postTarget" | "requiredConnectors" | "trigger"
>

export interface StoredAutomation extends Types.Mutable<Automation>, Pick<Owned, "ownerId"> {
  /** Whether a run has ended since the user last opened the automation or one of its runs. */
  isUnread: boolean
  /** When the automation was turned on or its trigger was changed. Runs that were due earlier are skipped. */
  armedAt: number
}

export interface StoredRun extends Types.Mutable<AutomationRun>, Pick<Owned, "ownerId"> {}

type NewRun = Pick<AutomationRun, "kind" | "subjectAt" | "subjectKey" | "subjectLabel" | "targetAt">

export type RunVerdict = { readonly summary: string } & (
  | { readonly outcome: "succeeded" }
  | { readonly outcome: "failed"; readonly failureCode: AutomationRunFailureCode }
)

/** Long enough for the user to see the state "Queued". */
const QUEUE_MS = 1500

/** Stores automations and their runs. Each change of a run is published on the owner's event stream. */
export const makeAutomationStore = ({ now, publish }: StoreDeps) => {
  const automations: Array<StoredAutomation> = []
  /** Newest first. */
  const runs: Array<StoredRun> = []

  const runsOf = ({ id }: StoredAutomation) => runs.filter(({ automationId }) => automationId === id)
  const about = ({ automationId, id }: StoredRun) => ({ type: "automation_run", automationId, runId: id }) as const
  const tellStarted = (run: StoredRun) =>
    publish({ to: run.ownerId, stream: "threads", event: { ...about(run), phase: "started" } })

  return {
    all: automations,
    runs,
    runsOf,
    /** Tests change this to start runs immediately, or to keep them queued. */
    queueMs: QUEUE_MS,
    cancelWakeUp: (): void => {},

    add: (owner: Member, fields: Definition & Partial<StoredAutomation>): StoredAutomation => {
      const { createdAt = new Date(now()) } = fields
      const automation = {
        id: AutomationId.make(randomUUID()),
        ownerId: owner.id,
        userId: owner.id,
        organizationId: owner.organizationId,
        enabled: true,
        isUnread: false,
        armedAt: now(),
        createdAt,
        updatedAt: createdAt,
        ...fields,
      }
      automations.push(automation)
      return automation
    },

    change: (automation: StoredAutomation, change: Partial<Definition & Pick<Automation, "enabled">>): void => {
      if (change.trigger || (change.enabled && !automation.enabled)) automation.armedAt = now()
      Object.assign(automation, change, { updatedAt: new Date(now()) })
    },

    setPinned: (automation: StoredAutomation, pinned: boolean): void => {
      if (pinned) automation.pinnedAt ??= new Date(now())
      else delete automation.pinnedAt
    },

    markOpened: (automation: StoredAutomation): void =>
      void Object.assign(automation, { isUnread: false, lastOpenedAt: new Date(now()) }),

    remove: (automation: StoredAutomation): void => {
      for (const run of runsOf(automation)) removeFrom(runs, run)
      removeFrom(automations, automation)
    },

    /** Lets the assistant start a run. It can't call `startRun`, because that would be a circular import. */
    requestRun: (automation: StoredAutomation, subject: Subject): void =>
      publish({ to: automation.ownerId, stream: "runRequests", event: { automation, subject } }),

    queueRun: (automation: StoredAutomation, fields: NewRun & Partial<StoredRun>): StoredRun => {
      const { id: automationId, organizationId, ownerId, trigger } = automation
      const run: StoredRun = {
        id: RunId.make(randomUUID()),
        ownerId,
        userId: ownerId,
        organizationId,
        automationId,
        triggerKind: trigger.kind,
        eventType: trigger.eventType,
        attempt: 1,
        attemptBase: 0,
        startedAt: new Date(now()),
        replacedOrigin: false,
        artifacts: [],
        connectorsUsed: [],
        skillsUsed: [],
        ...fields,
      }
      runs.unshift(run)
      tellStarted(run)
      return run
    },

    /** Queues a retry, which reuses the run and its conversation. */
    requeueRun: (run: StoredRun): void => {
      const ofLastAttempt = ["attemptStartedAt", "endedAt", "outcome", "summary", "failureCode"] as const
      for (const field of [...ofLastAttempt, "threadId", "threadTitle", "messageId"] as const) delete run[field]
      run.attemptBase = run.attempt++
      tellStarted(run)
    },

    beginAttempt: (run: StoredRun): void => {
      run.attemptStartedAt = new Date(now())
      tellStarted(run)
    },

    endRun: (automation: StoredAutomation, run: StoredRun, verdict: RunVerdict): void => {
      Object.assign(run, verdict, { endedAt: new Date(now()) })
      automation.isUnread ||= run.failureCode !== "stopped"
      publish({ to: run.ownerId, stream: "threads", event: { ...about(run), phase: "ended", ending: verdict } })
    },
  }
}
