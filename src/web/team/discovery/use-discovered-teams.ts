import { OrganizationId } from "#contract/common/identifiers.ts"
import { TeamDiscoveryClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { DiscoveredTeam, DiscoveredTeamsResult } from "#web/api/team/join-request.ts"
import { TeamDiscoveryGroup } from "#web/api/team/team-discovery-group.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

export interface OfferedTeam extends DiscoveredTeam {
  readonly organizationId: OrganizationId
}

const discoveredTeamsQuery = TeamDiscoveryClient.query(TeamDiscoveryGroup, "discoverTeams")

const toOffered = (team: DiscoveredTeam): OfferedTeam => ({
  ...team,
  organizationId: OrganizationId.make(team.organizationId),
})

/** A failed read counts as no teams: joining one is optional, and must not hold a new user up. */
export const useDiscoveredTeams = () => {
  const { data, isLoading, refresh } = useQuery(discoveredTeamsQuery)
  return { teams: data?.teams.map(toOffered) ?? [], skipReason: data?.skipReason ?? null, isLoading, refresh }
}

export const trackTeamDiscoverySkipped = (reason: NonNullable<DiscoveredTeamsResult["skipReason"]>): void =>
  getAnalytics().trackEvent("team_discovery.skipped", { reason })
