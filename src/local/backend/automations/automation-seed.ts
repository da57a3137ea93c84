/*
 * Fills a new world with sample automations for one seller. Each automation is added to the store
 * first, because its runs copy the owner, organization and trigger from it. Past runs are then
 * queued with their end and outcome already set, so they are never executed. All times are counted
 * back from the world's clock, which keeps the history equally old whenever the world is created.
 */
import type { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import type { Person } from "../people/people-store.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { World } from "../world.ts"
import type { StoredAutomation } from "./automation-store.ts"
import { MEETING_STARTS } from "./event-types.ts"
import { FOLLOW_UP, MEETING_PREP, withLeadTime } from "./templates.ts"

/**
 * The template's id becomes templateId, so the automation gets an id of its own from the store.
 * The connectors are fixed here and not taken from the template.
 */
const fromTemplate = ({ id, instructions, name, postTarget }: AutomationTemplate) => ({
  templateId: id,
  name,
  instructions,
  postTarget,
  connectors: ["hubspot"],
})

/**
 * Ordered from oldest to newest, because the store puts each queued run at the front and expects
 * the newest first.
 */
const BRIEFINGS = [
  {
    meeting: "Quennby Retail: contract review",
    daysAgo: 6,
    summary: "Quennby Retail is in negotiation at $210,000.",
    advice: "They want 22% off, which needs Finance. Ask Noor whether a term of three years would work.",
  },
  {
    meeting: "Pellowby Foods: usage review",
    daysAgo: 3,
    summary: "Pellowby Foods is due to renew forty seats at $48,000.",
    advice: "Nine seats are used less than once a week. Bring up the occasional seat before Ines does.",
  },
  {
    meeting: "Tindral: site visit",
    daysAgo: 1,
    summary: "Tindral is in discovery at $36,000.",
    advice: "Jonas's sister runs the finances and hasn't seen any numbers. Ask whether she can join the next call.",
  },
]

/** Adds successful runs that have been read, each with its conversation. */
const seedBriefings = (world: World, automation: StoredAutomation): void => {
  const { automations, threads } = world
  const { instructions, name, ownerId, trigger } = automation
  for (const { advice, daysAgo, meeting, summary } of BRIEFINGS) {
    // The extra 45 minutes per day vary the time of day: one day ago is 1,485 minutes back, and
    // six days ago 8,910. The largest must stay below the 10,080 minutes since the automation was
    // created.
    const startedAt = new Date(world.now() - daysAgo * (DAY_MINUTES + 45) * MINUTE_MS)
    const endedAt = new Date(startedAt.getTime() + 20_000)
    const createdAt = startedAt.toISOString()
    const thread = threads.add({ ownerId, title: `${name}: ${meeting}`, isUnlisted: true, createdAt })
    threads.addMessage(thread, { role: "user", content: instructions, createdAt })
    threads.addMessage(thread, {
      role: "assistant",
      content: `${summary}\n\n${advice}`,
      createdAt: endedAt.toISOString(),
    })
    // Comes after both messages, so that the finished conversation counts as read.
    threads.markRead(thread)
    // The given fields override the store's defaults, such as a start time of now. The meeting
    // time reverses the offset: with an offset of -30, the meeting is 30 minutes after the run.
    // Since endRun isn't called, the automation isn't marked unread.
    automations.queueRun(automation, {
      kind: "scheduled",
      subjectLabel: meeting,
      subjectAt: new Date(startedAt.getTime() - trigger.offsetMinutes * MINUTE_MS),
      targetAt: startedAt,
      startedAt,
      attemptStartedAt: startedAt,
      endedAt,
      openedAt: endedAt,
      outcome: "succeeded",
      summary,
      connectorsUsed: ["hubspot"],
      runThreadId: thread.id,
    })
  }
}

/**
 * Adds an automation with past runs, a paused one and one whose run has failed. None is due within the first hour, and
 * none has posted to the seeded threads.
 */
export const seedAutomations = (world: World, seller: Person): void => {
  const { automations } = world
  const ago = (minutes: number) => new Date(world.now() - minutes * MINUTE_MS)
  const createdAt = ago(60)

  // Created seven days ago, before the oldest briefing. It isn't given an armedAt, so the store
  // arms it now and earlier meetings don't cause runs.
  const prep = automations.add(seller, {
    ...fromTemplate(MEETING_PREP),
    trigger: MEETING_PREP.defaultTrigger,
    createdAt: ago(7 * DAY_MINUTES),
    pinnedAt: createdAt,
  })
  seedBriefings(world, prep)
  // The store enables automations by default, so the paused one has to say otherwise.
  automations.add(seller, { ...fromTemplate(FOLLOW_UP), trigger: FOLLOW_UP.defaultTrigger, createdAt, enabled: false })

  const filter = { audience: "internal", recurring: true }
  // Unread is set by hand, because the failed run below is stored without endRun, which would
  // normally set it.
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
  // This run failed because the seller's Notion connection has expired. A retry succeeds once she has reconnected it.
  const meeting = world.calendar.meetingsOf(seller).find(({ seriesId }) => seriesId === "series-weekly-pipeline")!
  // One day ago falls after the automation's creation three days ago. The attempt starts and ends
  // at this same moment, and the meeting keeps its own time.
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
