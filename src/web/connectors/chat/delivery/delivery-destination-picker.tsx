import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import type { ChatChannelListing, ChatDeliveryDestination } from "#web/api/chat/chat-delivery.ts"
import { channelLabel, choiceOf, destinationOf, DM_CHOICE } from "./destinations.ts"

interface Props {
  readonly rowKey: string
  readonly destination: ChatDeliveryDestination
  /** Those that the bot is a member of. */
  readonly channels: ReadonlyArray<ChatChannelListing>
  readonly disabled: boolean
  readonly botInstalled: boolean
  readonly onChange: (destination: ChatDeliveryDestination) => void
  readonly onInviteToChannel: () => void
}

export const DeliveryDestinationPicker = (props: Props) => {
  const { rowKey, destination, channels, disabled, botInstalled, onChange } = props
  const label = destination.type === "dm" ? "DM" : channelLabel(destination.channelId, channels)
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild disabled={disabled}>
        <Button
          variant="outline"
          size="sm"
          aria-label={`${rowKey} destination: ${label}`}
          className="max-w-1/2 gap-1.5 px-2"
        >
          <span className="truncate py-1">{label}</span>
          <Icon icon="ph:caret-down" width={12} className="text-muted-foreground" />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" className="max-w-72">
        <DropdownMenuRadioGroup
          value={choiceOf(destination)}
          onValueChange={(choice) => onChange(destinationOf(choice))}
        >
          <DropdownMenuRadioItem value={DM_CHOICE}>Direct message</DropdownMenuRadioItem>
          {channels.length > 0 && <DropdownMenuSeparator />}
          {channels.map(({ channelId, channelName }) => (
            <DropdownMenuRadioItem key={channelId} value={channelId}>
              <span className="-my-1 truncate py-1">#{channelName}</span>
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
        {botInstalled && (
          <>
            <DropdownMenuSeparator />
            <DropdownMenuItem onSelect={props.onInviteToChannel}>
              <Icon icon="ph:plus" />
              Invite Orvo to a channel
            </DropdownMenuItem>
          </>
        )}
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
