import { useNavigate } from "@tanstack/react-router"
import { useMemo } from "react"
import { useAutomationsEnabled } from "#web/automations/automations-switch.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { ThreadActionsMenu } from "#web/threads/actions/thread-actions-menu.tsx"
import { useRenameThread } from "#web/threads/actions/use-rename-thread.ts"
import type { ListPage, SidebarActions } from "../sidebar/sidebar-actions.ts"

type Given = Pick<SidebarActions, "onDeleteThread" | "onHelp" | "onLogout">

export const useSidebarActions = ({ onDeleteThread, onHelp, onLogout }: Given): SidebarActions => {
  const navigate = useNavigate()
  const rename = useRenameThread()
  const { openSettings } = useSettingsModalActions()
  const hasAutomations = useAutomationsEnabled()

  return useMemo(() => {
    const goTo = (page: ListPage) => () => logRejection(navigate({ to: `/${page}` }))
    return {
      onHome: goTo("home"),
      onWorkspacesHeaderClick: goTo("workspaces"),
      onThreadsListClick: goTo("threads"),
      onArtifactsListClick: goTo("artifacts"),
      onAutomationsListClick: hasAutomations ? goTo("automations") : undefined,
      onCustomizeClick: goTo("customize"),
      onThreadSelect: (threadId) => logRejection(navigate({ to: "/threads/$threadId", params: { threadId } })),
      onRenameThread: (threadId, title) => void rename(threadId, title),
      onDeleteThread,
      renderThreadActions: (menu) => <ThreadActionsMenu {...menu} />,
      onSettings: () => openSettings(),
      onHelp,
      onLogout,
    }
  }, [navigate, hasAutomations, rename, openSettings, onDeleteThread, onHelp, onLogout])
}
