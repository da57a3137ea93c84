import { expect, test } from "vitest"
import type { Invitation } from "#web/api/team/invitation.ts"
import { member } from "../team.fixture.ts"
import { invitationRows } from "./invitation-rows.ts"

const NOW = Date.parse("2026-03-10T10:00:00Z")

const sent = (id: string, email: string, status: Invitation["status"], day: number): Invitation => {
  const createdAt = `2026-03-0${day}T09:00:00Z`
  return { id, email, status, createdAt, expiresAt: "", organizationId: "", invitedByUserId: "idris" }
}

const EXPIRED = [sent("later", "ADA@x.example", "expired", 2), sent("earlier", "ada@x.example ", "expired", 1)]

test.each([
  ["only the latest expired one of an address", EXPIRED, [], ["later"]],
  [
    "no expired one of an address that is invited again",
    [...EXPIRED, sent("open", "ada@x.example", "viewed", 3)],
    [],
    ["open"],
  ],
  ["no expired one of a member", EXPIRED, [member({ email: "Ada@x.example" })], []],
  ["no open one of somebody who has just joined", [sent("open", "ada", "viewed", 3)], [member({ email: "Ada" })], []],
  [
    "an open one of a former member",
    [sent("open", "ada", "viewed", 3)],
    [member({ email: "Ada", status: "removed" })],
    ["open"],
  ],
  [
    "none that was answered",
    [sent("a", "a", "accepted", 1), sent("b", "b", "declined", 1), sent("c", "c", "revoked", 1)],
    [],
    [],
  ],
])("the table shows %s", (_, invitations, members, keys) => {
  expect(invitationRows(invitations, members, NOW).map(({ key }) => key)).toEqual(keys)
})

test.each([
  [[member({ userId: "idris", email: "idris@x.example" })], "Invited by idris@x.example · yesterday"],
  [[], "Sent yesterday"],
])("a row names its inviter while they are a member", (members, text) => {
  expect(invitationRows([sent("a", "a", "pending", 9)], members, NOW)[0]?.invitation).toBe(text)
})
