// @vitest-environment happy-dom
import { expect, test } from "vitest"
import { MARA } from "#local/backend/world.ts"
import { connectToLocalBackend } from "#testing/local-backend.ts"
import { renderAppHook } from "#testing/render-app.tsx"
import { stopClock, until } from "#testing/time.ts"
import { useUserProfile } from "#web/account/user-profile.ts"
import { READ_RETRY } from "#web/api/hooks/use-query.ts"
import { useChatDeliverySettings } from "#web/connectors/chat/delivery/use-chat-delivery-settings.ts"
import { useChatConnectionStatus } from "#web/connectors/chat/use-chat-connection-status.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { useDataSourcePolicies } from "#web/connectors/data-sources/use-data-source-policies.ts"
import { useAutoJoinPreference } from "#web/meetings/preferences/use-auto-join-preference.ts"
import { useMeetingCallPreferences } from "#web/meetings/preferences/use-meeting-call-preferences.ts"
import { usePersonalitySettings } from "#web/settings/personality/use-personality-settings.ts"
import { useUserUsage } from "#web/settings/usage/use-user-usage.ts"
import { useJoinRequestReview } from "#web/team/discovery/use-join-request-review.ts"
import { useInvitationRows } from "#web/team/invitations/use-invitation-rows.tsx"
import { useTeamViewer } from "#web/team/membership.ts"

const PERIOD = { start: "2026-01-01T00:00:00.000Z", end: "2026-02-01T00:00:00.000Z" }

const useReads = () => ({
  profile: useUserProfile().profile !== null,
  autoJoin: useAutoJoinPreference().mode !== null,
  callPreferences: useMeetingCallPreferences({ enabled: true, userId: MARA.id }).ready,
  personality: usePersonalitySettings().settings !== null,
  usage: useUserUsage(PERIOD).data !== undefined,
  connections: !useDataSourceConnections().statusUnconfirmed,
  toolPolicies: useDataSourcePolicies("hubspot").effectiveByTool.size > 0,
  chat: useChatConnectionStatus("slack").status !== null,
  chatDelivery: useChatDeliverySettings("slack").settings !== null,
  admin: useTeamViewer().viewerIsAdmin,
  invitations: useInvitationRows(undefined).rows.length > 0,
  joinRequests: useJoinRequestReview().requests.length > 0,
})

const READS = /^(?!.*(\/auth\/|stream))/

test("reads whose screens have no button to try again are repeated after passing trouble", async () => {
  const backend = await connectToLocalBackend()
  const { controls, world } = backend
  const advance = stopClock()
  world.people.admins.add(MARA.id)
  controls.addFault({ path: READS, refuse: { status: 503 }, times: 12 })
  const { result } = await renderAppHook(useReads, { backend })
  await until(() => controls.requestsTo(READS).length === 12)
  expect(Object.values(result.current)).not.toContain(true)
  while (Object.values(result.current).includes(false)) await advance(READ_RETRY.firstMs)
})
