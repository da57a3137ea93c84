import type { DiscoveredTeam } from "#web/api/team/join-request.ts"
import type { RequestState } from "./use-request-to-join.ts"

export const memberCountLabel = (count: number): string =>
  count === 1 ? "1 member" : `${count.toLocaleString("en-US")} members`

export const teamDescription = ({ activeMemberCount, adminEmail }: DiscoveredTeam): string =>
  `${memberCountLabel(activeMemberCount)} · run by ${adminEmail ?? "an admin"}`

export const formatAskAgainAfter = (time: string): string =>
  new Date(time).toLocaleString("en-US", { month: "short", day: "numeric", hour: "numeric", minute: "2-digit" })

export const requestAlertOf = (state: RequestState, teamName: string, askAgainAfter: string | null): string | null => {
  switch (state) {
    case "failed":
      return "We couldn't send your request. Try again."
    case "unavailable":
      return `${teamName} isn't taking requests right now.`
    case "rateLimited":
      return "Too many join requests have been sent today. Try again tomorrow."
    case "declinedRecently":
      return askAgainAfter && `You can ask this team again after ${formatAskAgainAfter(askAgainAfter)}.`
    default:
      return null
  }
}
