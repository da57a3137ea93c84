import type { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import type { Person } from "../people/people-store.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import { MEETING_STARTS } from "./event-types.ts"
import { FOLLOW_UP, MEETING_PREP, withLeadTime } from "./templates.ts"

const fromTemplate = ({ id, instructions, name, postTarget }: AutomationTemplate) => ({
  templateId: id,
  name,
  instructions,
  postTarget,
  connectors: ["hubspot"],
})

/**
 * One that is on, one that is paused and one that has failed. None is due in the first hour, and none has posted, so
 * the seeded threads stay as they are.
 */
export const seedAutomations = (world: World, seller: Person): void => {
  const { automations } = world
  const ago = (minutes: number) => new Date(world.now() - minutes * MINUTE_MS)
  const createdAt = ago(60)

  automations.add(seller, {
    ...fromTemplate(MEETING_PREP),
    trigger: MEETING_PREP.defaultTrigger,
    createdAt,
    pinnedAt: createdAt,
  })
  automations.add(seller, { ...fromTemplate(FOLLOW_UP), trigger: FOLLOW_UP.defaultTrigger, createdAt, enabled: false })

  const filter = { audience: "internal", recurring: true }
  const review = automations.add(seller, {
    name: "Pipeline notes for Idris",
    instructions: "Review my pipeline and say which deals need help from Idris.",
    trigger: withLeadTime({ kind: "event", eventType: MEETING_STARTS, filter }, 30),
    postTarget: "new",
    connectors: ["hubspot", "notion"],
    requiredConnectors: ["notion"],
    createdAt: ago(3 * DAY_MINUTES),
    isUnread: true,
  })
  // She tried it out, but her Notion connection has expired. A retry works once she has reconnected.
  const meeting = world.calendar.meetingsOf(seller).find(({ seriesId }) => seriesId === "series-weekly-pipeline")!
  const triedAt = ago(DAY_MINUTES)
  automations.queueRun(review, {
    kind: "manual",
    subjectKey: meeting.id,
    subjectLabel: meeting.title,
    subjectAt: new Date(meeting.startTime),
    targetAt: triedAt,
    startedAt: triedAt,
    attemptStartedAt: triedAt,
    endedAt: triedAt,
    outcome: "failed",
    failureCode: "connector_missing",
    summary: "connector missing: notion",
  })
}
