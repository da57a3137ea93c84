import { createFileRoute } from "@tanstack/react-router"
import { ComposerSettingsEntryContext } from "#web/base/composer-settings-entry.ts"
import { PanelThreadPage } from "#web/screens/panel/panel-thread-page.tsx"
import { PracticeCallPortProvider } from "#web/threads/practice/practice-call-port-provider.tsx"
import { OAuthCompletionMount } from "../../root/hosts-on-demand.tsx"
import { PanelSettingsHost } from "../../settings/panel-settings-host.ts"
import { PanelSettingsSectionSubmenu } from "../../settings/section-submenus-on-demand.ts"

const CallPanel = () => {
  const { threadId } = Route.useParams()
  return (
    <PracticeCallPortProvider>
      <OAuthCompletionMount />
      <PanelSettingsHost />
      <ComposerSettingsEntryContext value={PanelSettingsSectionSubmenu}>
        <PanelThreadPage threadId={threadId} />
      </ComposerSettingsEntryContext>
    </PracticeCallPortProvider>
  )
}

export const Route = createFileRoute("/panel/$threadId")({ component: CallPanel })
