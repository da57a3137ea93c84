/*
 * Holds the states and tabs of the call companion, and the small functions that turn them into
 * decisions and texts. The functions are pure and depend on their arguments and the product name
 * alone.
 */
import { Schema } from "effect"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"

export const CompanionCallStatus = Schema.Literals(["live", "ended", "removed"])
export type CompanionCallStatus = typeof CompanionCallStatus.Type

/**
 * A removed call counts as ended too, so comparing with "ended" alone would miss it.
 */
export const isCallEnded = (status: CompanionCallStatus): boolean => status === "ended" || status === "removed"

export const CompanionTab = Schema.Literals(["details", "agenda", "transcript", "summary"])
export type CompanionTab = typeof CompanionTab.Type

export const PromptSurface = Schema.Literals(["in_call_chips", "upcoming_chips", "composer"])
export type PromptSurface = typeof PromptSurface.Type

export const CompanionSummaryState = Schema.Literals(["unavailable", "none", "generating", "ready", "failed"])
export type CompanionSummaryState = typeof CompanionSummaryState.Type

/** How a thread shows a transcript line that the user asked about. */
export const formatMessagedAbout = (speaker: string, line: string): string =>
  `${speaker}: "${line}"\n\nMessaged ${PRODUCT_NAME} about this`

/**
 * Slashes and backslashes would read as folders in a path, so they become hyphens: " Q1/Q2\plan "
 * gives "Q1-Q2-plan.md". Trimming comes first, so a blank title becomes empty and falls back to
 * "meeting-summary.md".
 */
export const summaryFileName = (meetingTitle: string): string =>
  `${meetingTitle.trim().replace(/[/\\]/g, "-") || "meeting-summary"}.md`
