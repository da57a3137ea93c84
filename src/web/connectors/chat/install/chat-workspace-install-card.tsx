import { useAtom } from "@effect/atom-react"
import { Schema } from "effect"
import { Atom } from "effect/reactivity"
import { useEffect, useState } from "react"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { refusalText } from "#web/api/client/failures.ts"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { persistedAtom } from "#web/base/storage/persisted-atom.ts"
import { CopyableUrl } from "../../approval/setup-instructions.tsx"
import { useRoundTripBusy } from "../../oauth/use-round-trip-busy.ts"
import { ChatDeliverySettingsPanel } from "../delivery/chat-delivery-settings-panel.tsx"
import { InviteBotDialog } from "../delivery/invite-bot-dialog.tsx"
import { useChatConnectionStatus } from "../use-chat-connection-status.ts"
import { chatCardState } from "./chat-card-state.ts"
import { ChatProviderCard } from "./chat-provider-card.tsx"
import { chatWorkspaceActions as actions, SHARE_LINK_FAILED_TEXT } from "./chat-workspace-actions.ts"

export const shareLinkPendingKey = (provider: ChatProvider): string => `chat_share_link_pending:${provider}`

/** The backend doesn't know that a link was handed to an admin, so this tab remembers it. */
const shareLinkPendingAtom = Atom.family((provider: ChatProvider) =>
  persistedAtom({
    key: shareLinkPendingKey(provider),
    schema: Schema.Literal("1"),
    area: "session",
    perUser: true,
    defaultValue: null,
  }),
)

const useWorkspaceInstall = (provider: ChatProvider) => {
  const { status, error: statusError, isInitialLoading, refresh } = useChatConnectionStatus(provider)
  const { showToast } = useGlobalToast()
  const [pendingMark, setPendingMark] = useAtom(shareLinkPendingAtom(provider))
  const [uncopiedLink, setUncopiedLink] = useState<string | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [isInstalling, setInstalling] = useRoundTripBusy()
  const { isPending, run } = useWrite((send: () => Promise<void>) => send())

  const state = chatCardState(status, pendingMark !== null, statusError !== null)
  if (isInstalling && state === "connected") setInstalling(false)
  // Or the card would wait for an admin again if a colleague uninstalls the bot.
  useEffect(() => {
    if (state === "connected") setPendingMark(null)
  }, [state, setPendingMark])

  const attempt = async (fallback: string, send: () => Promise<void>): Promise<boolean> => {
    setError(null)
    const result = await run(send)
    if (!result.ok) {
      setError(refusalText(result.error, fallback))
      // A colleague has uninstalled it since the status was read.
      if (errorTagOf(result.error) === "ChatWorkspaceNotInstalled") refresh()
    }
    return result.ok
  }

  const install = async () => {
    setInstalling(true)
    if (!(await attempt("Failed to start workspace install", () => actions.connect(provider)))) {
      setInstalling(false)
    }
  }

  const shareLink = () =>
    attempt(SHARE_LINK_FAILED_TEXT, async () => {
      const { url } = await actions.generateShareLink(provider)
      setUncopiedLink(null)
      copyToClipboard(
        url,
        () => showToast({ variant: "success", title: "Install link copied — send it to a Workspace admin." }),
        () => setUncopiedLink(url),
      )
      setPendingMark("1")
      refresh()
    })

  const uninstall = () =>
    attempt("Failed to uninstall", async () => {
      if (status?.platformWorkspaceId) await actions.uninstall(provider, status.platformWorkspaceId)
      else refresh()
      setPendingMark(null)
    })

  const busy = isInstalling || isPending
  return { status, state, isInitialLoading, busy, error, uncopiedLink, refresh, install, shareLink, uninstall }
}

/** The workspace's bot, and what is delivered through it. */
export const ChatWorkspaceInstallCard = ({ provider = "slack" }: { readonly provider?: ChatProvider }) => {
  const { state, error, uncopiedLink, ...card } = useWorkspaceInstall(provider)
  const [isInviting, setInviting] = useState(false)
  if (card.isInitialLoading) return <FieldNote aria-live="polite">Loading chat connection…</FieldNote>
  return (
    <div className="flex flex-col gap-3">
      {error && <FailureNotice>{error}</FailureNotice>}
      <ChatProviderCard
        provider={provider}
        state={state}
        status={card.status}
        busy={card.busy}
        onInstall={() => void card.install()}
        onGenerateShareLink={() => void card.shareLink()}
        onUninstall={() => void card.uninstall()}
        onRetry={card.refresh}
      >
        {state === "pending" && uncopiedLink && (
          <div className="flex flex-col gap-1.5">
            <FieldNote role="alert">
              Couldn't copy the install link — copy it manually and send it to an admin.
            </FieldNote>
            <CopyableUrl url={uncopiedLink} />
          </div>
        )}
        {(state === "step1" || state === "connected") && (
          <ChatDeliverySettingsPanel
            provider={provider}
            botInstalled={state === "connected"}
            onInviteToChannel={() => setInviting(true)}
          />
        )}
      </ChatProviderCard>
      {state === "connected" && <InviteBotDialog provider={provider} open={isInviting} onOpenChange={setInviting} />}
    </div>
  )
}
