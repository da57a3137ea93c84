/*
 * Joins the team's handlers into one list, spreading `inviteeHandlers` because that is already an
 * array of served groups.
 */
import type { Served } from "../serving.ts"
import { discoveryHandlers } from "./discovery-handlers.ts"
import { invitationHandlers } from "./invitation-handlers.ts"
import { inviteeHandlers } from "./invitee-handlers.ts"
import { membershipHandlers } from "./membership-handlers.ts"

export const teamApi: ReadonlyArray<Served> = [
  membershipHandlers,
  invitationHandlers,
  ...inviteeHandlers,
  discoveryHandlers,
]
