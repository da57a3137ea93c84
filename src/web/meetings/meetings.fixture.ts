import { BotSessionId, OrganizationId, UserId } from "#contract/common/identifiers.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { MeetingSessionId, type MeetingSessionResponse } from "#web/api/calls/meeting-session.ts"
import type { MeetingInfo } from "./actions/meeting-info.ts"

export const ZOOM = "https://zoom.us/j/95500000001"
export const MEET = "https://meet.google.com/aaa-bbbb-ccc"
export const WEBEX = "https://acme.webex.com/meet/mara"

export const at = (seconds: number): string => new Date(seconds * 1000).toISOString()

const times = { startedAt: at(0), endedAt: null, createdAt: at(0), updatedAt: at(0) }
const owner = { userId: UserId.make("u"), organizationId: OrganizationId.make("o") }

export const botSession = (id: string, fields: Partial<CallBotSession> = {}): CallBotSession => ({
  ...times,
  ...owner,
  id: BotSessionId.make(id),
  threadId: null,
  meetingLink: ZOOM,
  meetingPlatform: "zoom",
  meetingTitle: null,
  botDisplayName: "Orvo",
  status: "recording",
  participants: [],
  ...fields,
})

export const activeMeeting = (fields: Partial<MeetingSessionResponse> = {}): MeetingSessionResponse => ({
  ...times,
  ...owner,
  id: MeetingSessionId.make("meeting"),
  source: "desktop",
  sourceSessionId: "recording",
  threadId: "live",
  meetingTitle: null,
  meetingLink: MEET,
  meetingPlatform: null,
  status: "active",
  ...fields,
})

export const MEETING: MeetingInfo = {
  id: "event",
  seriesId: null,
  title: "Renewal",
  meetingLink: ZOOM,
  startTime: at(0),
  endTime: at(1800),
}
