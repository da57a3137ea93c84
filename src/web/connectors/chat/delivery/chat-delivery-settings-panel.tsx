import { useId } from "react"
import { Switch } from "#design-system/controls/switch.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Collapsible, CollapsibleContent, CollapsibleTrigger } from "#design-system/layout/collapsible.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { refusalText } from "#web/api/client/failures.ts"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import {
  applyDeliveryChange,
  DELIVERY_CATEGORIES,
  deliveryCategorySetting,
  type DeliverySetting,
} from "#web/api/chat/delivery-categories.ts"
import { DeliveryDestinationPicker } from "./delivery-destination-picker.tsx"
import { useChatChannels } from "./use-chat-channels.ts"
import { useChatDeliverySettings, useSaveChatDeliverySettings } from "./use-chat-delivery-settings.ts"

interface Props {
  readonly provider: ChatProvider
  readonly botInstalled: boolean
  readonly onInviteToChannel: () => void
}

export const ChatDeliverySettingsPanel = ({ provider, botInstalled, onInviteToChannel }: Props) => {
  const { loading, refresh, settings } = useChatDeliverySettings(provider)
  const { channels } = useChatChannels(botInstalled ? provider : null)
  const save = useSaveChatDeliverySettings(provider)
  const id = useId()
  if (loading) return <FieldNote aria-live="polite">Loading delivery settings…</FieldNote>
  if (!settings) return <FailureNotice onRetry={refresh}>Unable to load delivery settings.</FailureNotice>

  return (
    <Collapsible data-testid="chat-delivery-settings-panel" className="relative -mx-2 -mb-2">
      <div className="mx-2 mb-2 border-t border-border-subtle" />
      <CollapsibleTrigger
        className={cn(
          "group flex h-8 w-full items-center justify-between rounded px-2 type-button transition-colors hover:bg-secondary-hover",
          FOCUS_RING_INSET,
        )}
      >
        Delivery configuration
        <Icon
          icon="ph:caret-down"
          className="text-muted-foreground transition-transform group-aria-expanded:rotate-180"
        />
      </CollapsibleTrigger>
      {/* Beside the heading, so that the rows don't move under the pointer with each save. */}
      <output className="pointer-events-none absolute top-4 right-9 type-micro text-muted-foreground">
        {save.isPending && "Saving…"}
      </output>
      <CollapsibleContent className="px-2">
        {save.error !== null && (
          <FailureNotice className="my-2">
            {refusalText(save.error, "Failed to update delivery settings")}
          </FailureNotice>
        )}
        {DELIVERY_CATEGORIES.map(({ category, label }) => {
          const { destination, enabled } = deliveryCategorySetting(settings, category)
          const change = (next: Partial<DeliverySetting>) =>
            void save.run((stored) => applyDeliveryChange(stored, category, next))
          return (
            <div
              key={category}
              data-testid={`chat-delivery-row-${category}`}
              className="flex min-h-11 items-center gap-3"
            >
              <label htmlFor={id + category} className="min-w-0 flex-1 type-label">
                {label}
              </label>
              <DeliveryDestinationPicker
                rowKey={category}
                destination={destination}
                channels={channels ?? []}
                disabled={!enabled}
                botInstalled={botInstalled}
                onChange={(next) => change({ destination: next })}
                onInviteToChannel={onInviteToChannel}
              />
              <Switch
                id={id + category}
                aria-label={`${label} delivery`}
                checked={enabled}
                onCheckedChange={(next) => change({ enabled: next })}
              />
            </div>
          )
        })}
      </CollapsibleContent>
    </Collapsible>
  )
}
