import { Schema } from "effect"
import { MessageId, OrganizationId, ThreadId, UserId } from "#contract/common/identifiers.ts"
import { AutomationId } from "./automation-ids.ts"
import { AutomationRun } from "./automation-run.ts"
import { AutomationTrigger } from "./automation-trigger.ts"

export const AUTOMATION_NAME_MAX = 120
export const AUTOMATION_INSTRUCTIONS_MAX = 4000

/** Where a run posts: the thread of its event, the thread that the automation came from, or a new one. */
export const PostTarget = Schema.Literals(["subject", "origin", "new"])
export type PostTarget = typeof PostTarget.Type

export const AutomationBadge = Schema.Literals(["off", "needs_approval", "failed", "running", "queued", "on"])
export type AutomationBadge = typeof AutomationBadge.Type

export const Automation = Schema.Struct({
  id: AutomationId,
  organizationId: OrganizationId,
  userId: UserId,
  name: Schema.String,
  instructions: Schema.String,
  trigger: AutomationTrigger,
  postTarget: PostTarget,
  originThreadId: Schema.optionalKey(ThreadId),
  originCardMessageId: Schema.optionalKey(MessageId),
  connectors: Schema.Array(Schema.String),
  requiredConnectors: Schema.optionalKey(Schema.Array(Schema.String)),
  enabled: Schema.Boolean,
  templateId: Schema.optionalKey(Schema.String),
  lastOpenedAt: Schema.optionalKey(Schema.Date),
  pinnedAt: Schema.optionalKey(Schema.Date),
  createdAt: Schema.Date,
  updatedAt: Schema.Date,
})
export type Automation = typeof Automation.Type

export const AutomationWire = Automation
export type AutomationWire = typeof AutomationWire.Type

export const AutomationDescription = Schema.Struct({
  triggerInWords: Schema.String,
  targetInWords: Schema.String,
  targetThread: Schema.optionalKey(Schema.Struct({ id: ThreadId, title: Schema.String })),
})
export type AutomationDescription = typeof AutomationDescription.Type

export const UpcomingRuns = Schema.Struct({
  /**
   * False if the backend doesn't know the next events, such as without a calendar. An empty list then doesn't mean that
   * no run is due.
   */
  known: Schema.Boolean,
  runs: Schema.Array(
    Schema.Struct({ subjectKey: Schema.String, subjectAt: Schema.Date, runsAt: Schema.Date, label: Schema.String }),
  ),
})
export type UpcomingRuns = typeof UpcomingRuns.Type

export const AutomationSummary = Schema.Struct({
  automation: AutomationWire,
  description: AutomationDescription,
  badge: AutomationBadge,
  unread: Schema.Boolean,
  running: Schema.Boolean,
  lastRun: Schema.optionalKey(AutomationRun),
  upcoming: UpcomingRuns,
})
export type AutomationSummary = typeof AutomationSummary.Type

/** An event that can be chosen as the subject of a manual run. */
export const SubjectChoice = Schema.Struct({ reference: Schema.String, label: Schema.String, subjectAt: Schema.Date })
export type SubjectChoice = typeof SubjectChoice.Type

export const ToolsUsed = Schema.Struct({ connectors: Schema.Array(Schema.String), skills: Schema.Array(Schema.String) })
export type ToolsUsed = typeof ToolsUsed.Type
