import { fireEvent, screen } from "@testing-library/react"
import type { Fault } from "#local/backend/controls.ts"
import type { MemberRow as Member } from "#web/api/team/membership.ts"

export const member = (fields: Partial<Member>): Member => ({
  userId: null,
  role: "member",
  status: "active",
  createdAt: "",
  joinedAt: "",
  displayName: null,
  email: null,
  avatarUrl: null,
  ...fields,
})

export const press = async (name: string | RegExp) => fireEvent.click(await screen.findByRole("button", { name }))

export const alertText = async () => (await screen.findByRole("alert")).textContent

/** The next request to the path is answered with this error. */
export const refusal = (path: RegExp, status: number, _tag: string, fields: object = {}): Fault => ({
  path,
  refuse: { status, body: { _tag, message: "", ...fields } },
})
