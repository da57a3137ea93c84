import { linksMatch } from "#contract/meeting-link/meeting-key.ts"
import type { JoinCallRequest } from "#web/api/calls/bot-session.ts"
import type { CallBotSession } from "#web/api/calls/call-bot-session.ts"
import { legacyCallBotsClient } from "#web/api/calls/legacy-call-bots-client.ts"
import { sendOrFind } from "#web/api/hooks/write.ts"

/** Sends the bot into a call. If the answer is lost, the user must still know that the call is being recorded. */
export const joinCall = (request: JoinCallRequest): Promise<CallBotSession> => {
  const isSent = ({ meetingLink, providerRemoval, threadId }: CallBotSession) =>
    linksMatch(meetingLink, request.meetingLink) &&
    threadId === (request.threadId ?? threadId) &&
    providerRemoval !== "pending" // An earlier bot that is leaving.
  return sendOrFind(
    () => legacyCallBotsClient.joinCall(request),
    () => legacyCallBotsClient.listActiveSessions().then((active) => active.find(isSent)),
  )
}
