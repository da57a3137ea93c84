import { Schema } from "effect"
import { storedValue } from "#web/base/storage/persisted-atom.ts"
import type { OrgApproval } from "../data-sources/data-source-status.ts"

export type ApprovalRenderState = "none" | "waiting" | "approved"

export const approvalRenderState = (orgApproval: OrgApproval | null | undefined): ApprovalRenderState => {
  switch (orgApproval?.state) {
    case "reported":
    case "confirmed":
      return "approved"
    case "requested":
      return "waiting"
    case "declined":
      return orgApproval.requestedAt === null ? "none" : "waiting"
    default:
      return "none"
  }
}

/** Providers answer a missing approval like a user's own refusal. */
export const isApprovalNeededDenial = (
  error: string | undefined,
  status: { readonly statusUnconfirmed: boolean; readonly organizationApprovalAvailable: boolean },
): boolean => error === "access_denied" && !status.statusUnconfirmed && status.organizationApprovalAvailable

/** As "3 Mar 2025"; null without a valid date. */
export const formatRequestDate = (time: string | null | undefined): string | null => {
  const date = new Date(time ?? Number.NaN)
  return Number.isNaN(date.getTime())
    ? null
    : date.toLocaleDateString("en-GB", { day: "numeric", month: "short", year: "numeric", timeZone: "UTC" })
}

const DISPLAY_LENGTH = 200

/** For text from the URL. It never cuts a surrogate pair in two. */
export const truncateForDisplay = (text: string): string =>
  text.length <= DISPLAY_LENGTH ? text : `${text.slice(0, DISPLAY_LENGTH).replace(/[\uD800-\uDBFF]$/, "")}…`

export const ORG_APPROVAL_BRANCH_LABELS = { ask: "I'm not an admin", admin: "I'm an admin" } as const
export type OrgApprovalBranch = keyof typeof ORG_APPROVAL_BRANCH_LABELS

const storedBranch = (provider: string) =>
  storedValue({
    key: `orvo.orgApprovalBranch.${provider}`,
    schema: Schema.Literals(["ask", "admin"]),
    area: "session",
    perUser: true,
  })

export const readOrgApprovalBranch = (provider: string): OrgApprovalBranch => storedBranch(provider).read() ?? "ask"

export const writeOrgApprovalBranch = (provider: string, branch: OrgApprovalBranch): void =>
  void storedBranch(provider).write(branch)
