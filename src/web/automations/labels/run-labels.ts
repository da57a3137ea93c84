import { String as Strings } from "effect"
import { AUTOMATION_RUN_STALE_MS, type AutomationRun } from "#web/api/automations/automation-run.ts"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { mcpToolBareName, mcpToolProvider } from "#web/connectors/vocabulary/tool-provider.ts"
import { formatLocalDayTime } from "./day-time.ts"

const SUBJECT_GONE = "subject not identified"

type RunProgress = Pick<AutomationRun, "attemptStartedAt" | "failureCode" | "outcome">

export const isRunInProgress = ({ attemptStartedAt, outcome }: RunProgress, now: Date): boolean =>
  !outcome && (!attemptStartedAt || now.getTime() - attemptStartedAt.getTime() <= AUTOMATION_RUN_STALE_MS)

export const runStatusLabel = (run: RunProgress, now: Date): string => {
  if (isRunInProgress(run, now)) return run.attemptStartedAt ? "Running" : "Queued"
  if (run.outcome && run.failureCode === "stopped") return "Stopped"
  if (run.outcome && run.failureCode === "needs_approval") return "Needs approval"
  return run.outcome === "succeeded" ? "Succeeded" : "Failed"
}

export const runAnnouncement = (run: RunProgress, now: Date): string => `Run ${runStatusLabel(run, now).toLowerCase()}`

/** A run that was stopped, or whose meeting is gone, would only end the same way again. */
export const canRetryRun = ({
  endedAt,
  failureCode,
  outcome,
  summary,
}: Pick<AutomationRun, "endedAt" | "failureCode" | "outcome" | "summary">): boolean =>
  endedAt !== undefined && outcome === "failed" && failureCode !== "stopped" && summary !== SUBJECT_GONE

export const isRunUnread = (run: Pick<AutomationRun, "endedAt" | "failureCode" | "openedAt">): boolean =>
  run.failureCode !== "stopped" && (!run.openedAt || (run.endedAt !== undefined && run.endedAt > run.openedAt))

export const runTimeLabel = ({ kind, startedAt }: Pick<AutomationRun, "kind" | "startedAt">, now: Date): string =>
  `${formatLocalDayTime(startedAt, now)}${kind === "manual" ? " · Manual" : ""}`

const CONNECTOR_MISSING = "connector missing: "
const NEEDS_APPROVAL = "needs approval: "

const headOf = (summary: string): string => summary.split("; ", 1)[0]!

export const parseNeedsApproval = (summary: string): { readonly tool: string; readonly provider?: string } | null => {
  const name = summary.startsWith(NEEDS_APPROVAL) ? headOf(summary).slice(NEEDS_APPROVAL.length).trim() : ""
  if (name === "") return null
  const provider = mcpToolProvider(name)
  return { tool: mcpToolBareName(name), ...(provider && { provider }) }
}

const headInWords = (head: string): string => {
  if (head.startsWith(CONNECTOR_MISSING)) {
    return `Connector missing: ${connectorProviderLabel(head.slice(CONNECTOR_MISSING.length))}`
  }
  const approval = parseNeedsApproval(head)
  if (!approval) return Strings.capitalize(head)
  const place = approval.provider ? ` in ${connectorProviderLabel(approval.provider)}` : ""
  return `Needs approval: ${approval.tool.replaceAll("_", " ")}${place}`
}

/** The backend names connectors and tools by their ids, in the part before the first "; ". */
export const formatRunSummary = (summary: string): string => {
  const head = headOf(summary)
  return headInWords(head) + summary.slice(head.length)
}

const IN_WORDS = new Intl.RelativeTimeFormat("en", { numeric: "auto" })
const IN_NUMBERS = new Intl.RelativeTimeFormat("en", { numeric: "always" })

export const lastRunLabel = (ended: Date, now: Date): string => {
  const minutes = Math.floor(Math.max(0, now.getTime() - ended.getTime()) / 60_000)
  const hours = Math.floor(minutes / 60)
  if (hours >= 24) return `Last run ${IN_WORDS.format(-Math.floor(hours / 24), "day")}`
  return `Last run ${hours >= 1 ? IN_NUMBERS.format(-hours, "hour") : IN_NUMBERS.format(-minutes, "minute")}`
}
