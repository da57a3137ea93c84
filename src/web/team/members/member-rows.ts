import type { ReactNode } from "react"
import type { SortDirection } from "#design-system/lists/table.tsx"
import type { MemberRow as Member, MemberRole } from "#web/api/team/membership.ts"

export const MEMBERS_PAGE_SIZE = 25
export const EMPTY_CELL_MARK = "—"

export const MEMBER_ROLE_LABELS = { admin: "Admin", member: "Member" } as const
export const MEMBER_STATUS_LABELS = {
  active: "Active",
  invited: "Invited",
  "not-accepted": "Not accepted",
  inactive: "Inactive",
} as const
export const MEMBER_STATUS_ORDER = { active: 0, invited: 1, "not-accepted": 2, inactive: 3 } as const

export const MEMBER_TABLE_COLUMNS = [
  { id: "member", label: "Team member" },
  { id: "role", label: "Role" },
  { id: "status", label: "Status" },
  { id: "invitation", label: "Invitation" },
  { id: "lastLogin", label: "Last login" },
] as const
export type MemberColumn = (typeof MEMBER_TABLE_COLUMNS)[number]["id"]

export interface MemberSort {
  readonly column: MemberColumn
  readonly direction: SortDirection
}

/** The line that an invitation adds to the table. */
export interface ContributedRow {
  readonly key: string
  readonly email: string
  readonly status: "invited" | "not-accepted"
  readonly invitation: string
  readonly sentAt: string
  readonly actions: ReactNode
}

export interface ContributedRows {
  readonly rows: ReadonlyArray<ContributedRow>
  readonly failed: boolean
}

interface RowBasics {
  readonly key: string
  readonly displayName: string | null
  readonly email: string | null
  readonly avatarUrl: string | null
  readonly role: MemberRole | null
  readonly status: keyof typeof MEMBER_STATUS_LABELS
  readonly invitation: string | null
  /** The members list carries no login time. */
  readonly lastLogin: null
}

export type MemberTableRow = RowBasics &
  ({ readonly kind: "member"; readonly member: Member } | ({ readonly kind: "contributed" } & ContributedRow))

export const memberDisplayName = ({ displayName, email }: Pick<Member, "displayName" | "email">): string =>
  displayName || email || "Unknown member"

const rowOfMember = (member: Member, position: number): MemberTableRow => ({
  kind: "member",
  key: member.userId ?? `unknown-${position}`,
  displayName: member.displayName,
  email: member.email,
  avatarUrl: member.avatarUrl,
  role: member.role,
  status: member.status === "active" ? "active" : "inactive",
  invitation: null,
  lastLogin: null,
  member,
})

const rowOfInvitation = (row: ContributedRow): MemberTableRow => ({
  ...row,
  kind: "contributed",
  displayName: null,
  avatarUrl: null,
  role: null,
  lastLogin: null,
})

type Rows = ReadonlyArray<MemberTableRow>

export const toMemberRows = (members: ReadonlyArray<Member>, contributed: ReadonlyArray<ContributedRow>): Rows => [
  ...members.map(rowOfMember),
  ...contributed.map(rowOfInvitation),
]

const withoutActions = (row: MemberTableRow): MemberTableRow =>
  row.kind === "contributed" ? { ...row, actions: null } : row

export const visibleMemberRows = (rows: Rows, viewerIsAdmin: boolean): Rows =>
  viewerIsAdmin ? rows : rows.filter(({ status }) => status !== "not-accepted").map(withoutActions)

export const searchMemberRows = (rows: Rows, query: string): Rows => {
  const wanted = query.trim().toLowerCase()
  if (wanted === "") return rows
  return rows.filter(({ displayName, email }) =>
    [displayName, email].some((text) => text?.toLowerCase().includes(wanted)),
  )
}

const SORT_KEYS: Record<MemberColumn, (row: MemberTableRow) => number | string | null> = {
  member: memberDisplayName,
  role: ({ role }) => role && MEMBER_ROLE_LABELS[role],
  status: ({ status }) => MEMBER_STATUS_ORDER[status],
  invitation: (row) => (row.kind === "contributed" ? Date.parse(row.sentAt) : null),
  lastLogin: ({ lastLogin }) => lastLogin,
}

const COLLATOR = new Intl.Collator(undefined, { sensitivity: "base" })

/** Rows without a key come last in both directions. */
export const sortMemberRows = (rows: Rows, sort: MemberSort | null): Rows => {
  if (!sort) return rows
  const keyOf = SORT_KEYS[sort.column]
  const sign = sort.direction === "ascending" ? 1 : -1
  return rows.toSorted((one, other) => {
    const [a, b] = [keyOf(one), keyOf(other)]
    if (a === null || b === null) return Number(a === null) - Number(b === null)
    return sign * (typeof a === "number" && typeof b === "number" ? a - b : COLLATOR.compare(String(a), String(b)))
  })
}

export const nextSort = (sort: MemberSort | null, column: MemberColumn): MemberSort => ({
  column,
  direction: sort?.column === column && sort.direction === "ascending" ? "descending" : "ascending",
})

export const pageOfRows = (rows: Rows, requestedPage: number) => {
  const pageCount = Math.max(1, Math.ceil(rows.length / MEMBERS_PAGE_SIZE))
  const page = Math.min(Math.max(requestedPage, 1), pageCount)
  return { rows: rows.slice((page - 1) * MEMBERS_PAGE_SIZE, page * MEMBERS_PAGE_SIZE), page, pageCount }
}
