import { useAtomSet } from "@effect/atom-react"
import { Outlet, useLocation } from "@tanstack/react-router"
import { useCallback, useState } from "react"
import { logoutAtom } from "#web/account/auth-actions.ts"
import { useCurrentUser } from "#web/account/current-user.ts"
import { ComposerSettingsEntryContext } from "#web/base/composer-settings-entry.ts"
import { AgendaLifecycleProvider } from "#web/library/agenda/agenda-lifecycle.tsx"
import { ShellMeetings } from "#web/meetings/shell/shell-meetings.tsx"
import { DeleteThreadProvider } from "#web/threads/actions/delete-thread-provider.tsx"
import { useEngagementNavigation } from "../analytics/use-engagement-navigation.ts"
import { AutomationsHost, usePinnedAutomationRows } from "../automations/automations-on-demand.tsx"
import type { ShellLibrary } from "../library/shell-library.tsx"
import { OnboardingTakeoverMount } from "../onboarding/onboarding-takeover-mount.tsx"
import {
  CalendarImportRelays,
  DesktopShellRelays,
  LibraryHost,
  OAuthCompletionMount,
} from "../root/hosts-on-demand.tsx"
import { usePreloadThreadRoute, useRouteCodeFallback } from "../root/route-code.ts"
import { useWebSessionEvents } from "../session-events/web-session-events.ts"
import { SettingsSectionSubmenu } from "../settings/section-submenus-on-demand.ts"
import { SettingsHost } from "../settings/settings-host.tsx"
import { listPageOfPath } from "../sidebar/sidebar-actions.ts"
import { useSupportWidget } from "../support/use-support-widget.ts"
import { AppLayoutWithNav } from "./app-layout-with-nav.tsx"
import { MoveThreadHost, type MoveThreadRequest } from "#web/threads/workspaces/move-thread-host.tsx"
import { useMobilePrimaryAction } from "./use-mobile-primary-action.ts"
import { useLiveThreadEvents } from "./use-shell-session.ts"
import { useShellThreadDelete } from "./use-shell-thread-delete.tsx"
import { useSidebarActions } from "./use-sidebar-actions.tsx"
import { useSidebarProfile } from "./use-sidebar-profile.ts"

/** Hosts every signed-in screen: it connects the live streams, the sidebar and the dialogs that the screens share. */
export const AppShell = () => {
  const user = useCurrentUser()
  useLiveThreadEvents()
  useWebSessionEvents()
  useEngagementNavigation(user !== null)
  useRouteCodeFallback()
  usePreloadThreadRoute()

  const { openWidget } = useSupportWidget()
  const { deleteThread, question } = useShellThreadDelete()
  const logout = useAtomSet(logoutAtom)
  const signOut = useCallback(() => logout(), [logout])
  const actions = useSidebarActions({ onDeleteThread: deleteThread, onHelp: openWidget, onLogout: signOut })
  const userProfile = useSidebarProfile(user?.email)
  const activeListPage = useLocation({ select: ({ pathname }) => listPageOfPath(pathname) })
  const mobilePrimaryAction = useMobilePrimaryAction()
  const pinnedAutomations = usePinnedAutomationRows()
  const [library, setLibrary] = useState<ShellLibrary>()

  const [moveRequest, setMoveRequest] = useState<MoveThreadRequest | null>(null)
  const requestMove = useCallback(
    (threadId: string, threadTitle: string, currentWorkspaceId: string | null) =>
      setMoveRequest({ threadId, threadTitle, currentWorkspaceId }),
    [],
  )

  return (
    <ShellMeetings>
      <CalendarImportRelays />
      <DesktopShellRelays />
      <OAuthCompletionMount />
      <AutomationsHost />
      <LibraryHost onChange={setLibrary} />
      <AppLayoutWithNav
        actions={actions}
        onMoveThread={requestMove}
        pinnedArtifacts={library?.pinnedRows}
        pinnedAutomations={pinnedAutomations}
        mobilePrimaryAction={mobilePrimaryAction}
        userProfile={userProfile}
        activeListPage={activeListPage}
        onboardingCompletedAt={user?.onboardingCompletedAt}
        isUserLoading={user === null}
      >
        <OnboardingTakeoverMount>
          <DeleteThreadProvider deleteThread={deleteThread}>
            <AgendaLifecycleProvider reporter={library?.agendaReporter ?? null}>
              <ComposerSettingsEntryContext value={SettingsSectionSubmenu}>
                <Outlet />
              </ComposerSettingsEntryContext>
            </AgendaLifecycleProvider>
          </DeleteThreadProvider>
        </OnboardingTakeoverMount>
      </AppLayoutWithNav>
      {question}
      {moveRequest && <MoveThreadHost request={moveRequest} onClose={() => setMoveRequest(null)} />}
      <SettingsHost />
    </ShellMeetings>
  )
}
