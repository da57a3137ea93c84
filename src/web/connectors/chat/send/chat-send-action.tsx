import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import type { ChatDeliveryCategory } from "#web/api/chat/chat-delivery.ts"
import { isDeliveryEnabled } from "#web/api/chat/delivery-categories.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { CHAT_PROVIDER_DISPLAY } from "../chat-display.ts"
import { useChatDeliverySettings } from "../delivery/use-chat-delivery-settings.ts"
import { hasChatCapability, useChatConnectionStatus } from "../use-chat-connection-status.ts"
import type { ChatMessageText } from "./use-chat-send.ts"

const ChatSendDialog = dialogOnDemand(async () => (await import("./chat-send-dialog.tsx")).ChatSendDialog)

const TOOLTIP_DELAY_MS = 300

interface Props extends ChatMessageText {
  readonly provider: ChatProvider
  readonly category: ChatDeliveryCategory
  /** Otherwise it shows while the pointer is over the `group/message` around it. */
  readonly alwaysVisible?: boolean
}

/** Sends a text to Slack. It draws nothing for a user who can't, or who has turned the category off. */
export const ChatSendAction = ({ provider, category, alwaysVisible = false, title, body, appUrl }: Props) => {
  const capabilities = useChatConnectionStatus(provider).status?.capabilities ?? []
  const canDeliver =
    hasChatCapability(capabilities, "dm_delivery") || hasChatCapability(capabilities, "channel_delivery")
  const { settings } = useChatDeliverySettings(canDeliver ? provider : null)
  // As it was at the click: the message may still change while the picker is open.
  const [captured, setCaptured] = useState<ChatMessageText | null>(null)
  if (!settings || !isDeliveryEnabled(settings, category)) return null

  const { icon, name } = CHAT_PROVIDER_DISPLAY[provider]
  return (
    <>
      <Tooltip delayDuration={TOOLTIP_DELAY_MS}>
        <TooltipTrigger asChild>
          <Button
            variant="ghost"
            size="icon"
            aria-label={`Send to ${name}`}
            data-testid="chat-send-action"
            className={cn(
              !alwaysVisible &&
                "opacity-0 group-focus-within/message:opacity-100 group-hover/message:opacity-100 pointer-coarse:opacity-100",
            )}
            onClick={() => setCaptured({ title, body, appUrl })}
          >
            <Icon icon={icon} />
          </Button>
        </TooltipTrigger>
        <TooltipContent side="bottom">Send to {name}</TooltipContent>
      </Tooltip>
      {captured && (
        <ChatSendDialog provider={provider} message={captured} open onOpenChange={() => setCaptured(null)} />
      )}
    </>
  )
}
