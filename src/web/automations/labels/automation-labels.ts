import type { AutomationBadge, AutomationSummary } from "#web/api/automations/automation.ts"
import { formatClockTime, formatInZone } from "./day-time.ts"

const BADGE_LABELS: Readonly<Record<AutomationBadge, string | null>> = {
  off: "Paused",
  needs_approval: "Needs approval",
  failed: "Failed",
  queued: "Queued",
  running: "Running",
  on: null,
}

export const automationBadgeLabel = (badge: AutomationBadge): string | null => BADGE_LABELS[badge]

export const nextRunLabel = ({ automation, upcoming }: AutomationSummary, timeZone: string): string => {
  if (!automation.enabled) return "Paused"
  if (!upcoming.known || upcoming.runs.length === 0) return "Scheduled"
  const next = new Date(Math.min(...upcoming.runs.map(({ runsAt }) => runsAt.getTime())))
  const day = formatInZone(next, timeZone, { weekday: "short", month: "short", day: "numeric" })
  return `Next run: ${day} at ${formatClockTime(next, timeZone)}`
}

export const formatOffsetDuration = (offsetMinutes: number): string => {
  const minutes = Math.abs(offsetMinutes)
  if (minutes === 60) return "1 hour"
  return minutes > 0 && minutes % 60 === 0 ? `${minutes / 60} hours` : `${minutes} minutes`
}

export const formatCount = (count: number): string => count.toLocaleString("en-US")
