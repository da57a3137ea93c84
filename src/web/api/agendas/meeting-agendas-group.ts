import { Schema } from "effect"
import { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import { API_V1_PREFIX } from "#contract/session/desktop-auth.ts"
import { UuidText } from "#contract/common/field-kinds.ts"
import { Authorization } from "../common/authorization.ts"
import { AgendaConflict, AgendaNotFound, AgendaUnavailable, InvalidAgenda } from "./agenda-errors.ts"
import { AgendaCoverageChange, MeetingAgenda } from "./meeting-agenda.ts"

const coverage = {
  payload: AgendaCoverageChange,
  success: MeetingAgenda,
  error: [AgendaNotFound, AgendaConflict, InvalidAgenda, AgendaUnavailable],
} as const

/** An entry is a topic or an item. */
export class MeetingAgendasGroup extends HttpApiGroup.make("meetingAgendas")
  .add(
    HttpApiEndpoint.get("getMeetingAgenda", "/meeting-agendas/:threadId", {
      params: { threadId: UuidText },
      success: Schema.NullOr(MeetingAgenda),
      error: [AgendaNotFound, AgendaUnavailable],
    }),
    HttpApiEndpoint.post("setMeetingAgendaCoverage", "/meeting-agendas/:threadId/entries/:entryId/covered", {
      params: { threadId: UuidText, entryId: UuidText },
      ...coverage,
    }),
    HttpApiEndpoint.post("setMeetingAgendaCoverageById", "/meeting-agendas/by-id/:agendaId/entries/:entryId/covered", {
      params: { agendaId: UuidText, entryId: UuidText },
      ...coverage,
    }),
  )
  .middleware(Authorization)
  .prefix(API_V1_PREFIX) {}
