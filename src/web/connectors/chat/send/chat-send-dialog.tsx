import { type AnyRouter, useRouter } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useRef, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Dialog, DialogContent, DialogFooter, DialogHeader, DialogTitle } from "#design-system/dialogs/dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { EmptyState } from "#design-system/status/empty-state.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { refusalText } from "#web/api/client/failures.ts"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { parseAppPath } from "#web/desktop/links/app-path.ts"
import { CONNECTORS_SETTINGS_PATH } from "../../oauth/return-path.ts"
import { CHAT_PROVIDER_DISPLAY } from "../chat-display.ts"
import { DestinationRow } from "../delivery/destination-row.tsx"
import { channelLabel, destinationOf, DM_CHOICE } from "../delivery/destinations.ts"
import { InviteForm, useInviteDraft } from "../delivery/invite-form.tsx"
import { useChatChannels } from "../delivery/use-chat-channels.ts"
import { hasChatCapability, useChatConnectionStatus } from "../use-chat-connection-status.ts"
import { type ChatMessageText, useChatSend } from "./use-chat-send.ts"

interface ChannelsProps {
  readonly read: ReturnType<typeof useChatChannels>
  readonly choice: string
  readonly onChoose: (channelId: string) => void
}

const MemberChannels = ({ read: { channels, loading, refresh }, choice, onChoose }: ChannelsProps) => {
  if (loading) return <Skeleton className="h-8" />
  if (!channels) {
    return (
      <FailureNotice retryLabel="Retry" onRetry={refresh}>
        Unable to load channels. Please try again.
      </FailureNotice>
    )
  }
  if (channels.length === 0) {
    return (
      <FieldNote className="px-2">
        No channels yet. Invite {PRODUCT_NAME} to a channel to send messages there.
      </FieldNote>
    )
  }
  return (
    <div className="flex max-h-56 flex-col gap-0.5 overflow-y-auto">
      {channels.map(({ channelId, channelName }) => (
        <DestinationRow
          key={channelId}
          icon="ph:hash"
          selected={choice === channelId}
          onSelect={() => onChoose(channelId)}
        >
          {channelName}
        </DestinationRow>
      ))}
    </div>
  )
}

const NoWorkspace = ({ provider, onLeave }: { readonly provider: ChatProvider; readonly onLeave: () => void }) => {
  const router: AnyRouter = useRouter()
  const openSettings = () => {
    onLeave()
    logRejection(router.navigate(parseAppPath(CONNECTORS_SETTINGS_PATH)))
  }
  return (
    <EmptyState
      data-testid="chat-send-modal-empty"
      className="rounded border pb-4"
      icon={CHAT_PROVIDER_DISPLAY[provider].icon}
      title="No Slack workspace connected"
      description="Connect your team's Slack workspace to send messages to channels."
    >
      <Button variant="link" onClick={openSettings}>
        Connect in Settings
        <Icon icon="ph:arrow-up-right" />
      </Button>
    </EmptyState>
  )
}

interface Props {
  readonly provider: ChatProvider
  readonly message: ChatMessageText
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

/** Mount it anew for each opening. */
export const ChatSendDialog = ({ provider, message, open, onOpenChange }: Props) => {
  const { showToast } = useGlobalToast()
  const { refresh, status } = useChatConnectionStatus(provider)
  const canPostInChannels = hasChatCapability(status?.capabilities ?? [], "channel_delivery")
  // An admin may have installed the bot since the status was read, which no event announces.
  const rereadWithoutBot = useEffectEvent(() => canPostInChannels || refresh())
  useEffect(() => void rereadWithoutBot(), [])
  const members = useChatChannels(canPostInChannels ? provider : null)
  const [choice, setChoice] = useState(DM_CHOICE)
  const [isInviting, setInviting] = useState(false)
  const inviteDraft = useInviteDraft(provider)
  const send = useChatSend(provider)
  const close = () => onOpenChange(false)

  // A retry must not post twice. Another destination is another message, which the backend must not take for a retry.
  const keys = useRef<Record<string, string>>({})
  const sendToChoice = async () => {
    const isDirect = choice === DM_CHOICE
    if (!isDirect && !members.channels?.some(({ channelId }) => channelId === choice)) return
    const idempotencyKey = keys.current[choice] ?? crypto.randomUUID()
    keys.current[choice] = idempotencyKey
    if (!(await send.run({ ...message, destination: destinationOf(choice), idempotencyKey })).ok) return
    close()
    showToast({
      variant: "success",
      title: `Sent to ${isDirect ? "your Slack DM" : channelLabel(choice, members.channels)}`,
    })
  }

  const inviteTitle = `Invite ${PRODUCT_NAME} to a channel`
  const trackInvite = (channelIdOrName: string) =>
    getAnalytics().trackEvent("chat.destination_picker_invite_bot", { provider, channelIdOrName })

  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        data-testid="chat-send-modal"
        aria-describedby={undefined}
        className="sm:max-w-md"
        // React passes a portal's events on to the message that holds the button.
        onClick={(event) => event.stopPropagation()}
      >
        <DialogHeader>
          <DialogTitle className="font-semibold">{isInviting ? inviteTitle : "Send to Slack"}</DialogTitle>
        </DialogHeader>
        {isInviting ? (
          <InviteForm
            draft={inviteDraft}
            productName={PRODUCT_NAME}
            onInviteStarted={trackInvite}
            onDone={() => setInviting(false)}
          />
        ) : (
          <>
            <div className="flex flex-col gap-2">
              <DestinationRow icon="ph:at" selected={choice === DM_CHOICE} onSelect={() => setChoice(DM_CHOICE)}>
                Direct message
              </DestinationRow>
              <p className="mt-2 px-2 type-micro text-muted-foreground">Workspace channels</p>
              {canPostInChannels ? (
                <MemberChannels read={members} choice={choice} onChoose={setChoice} />
              ) : (
                <NoWorkspace provider={provider} onLeave={close} />
              )}
            </div>
            {send.error !== null && (
              <FailureNotice data-testid="chat-send-modal-error">
                {refusalText(send.error, "Send failed")}
              </FailureNotice>
            )}
            <DialogFooter>
              {canPostInChannels && (
                <Button variant="link" className="px-2 sm:mr-auto" onClick={() => setInviting(true)}>
                  <Icon icon="ph:plus" />
                  {inviteTitle}
                </Button>
              )}
              <Button variant="ghost" onClick={close}>
                Cancel
              </Button>
              <Button data-testid="chat-send-modal-send" disabled={send.isPending} onClick={() => void sendToChoice()}>
                {send.isPending ? "Sending…" : "Send"}
              </Button>
            </DialogFooter>
          </>
        )}
      </DialogContent>
    </Dialog>
  )
}
