import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { DialogFooter } from "#design-system/dialogs/dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { refusalText } from "#web/api/client/failures.ts"
import type { ChatProvider } from "#web/api/chat/chat-connection.ts"
import { useDebouncedValue } from "#web/base/use-debounced-value.ts"
import { DestinationRow } from "./destination-row.tsx"
import { useChatChannels, useInviteBot } from "./use-chat-channels.ts"

const SEARCH_DEBOUNCE_MS = 300

/** What the user has entered. Its owner decides whether it outlives a closed dialog. */
export const useInviteDraft = (provider: ChatProvider) => {
  const [search, setSearch] = useState("")
  const [channelId, setChannelId] = useState<string | null>(null)
  const invite = useInviteBot(provider)
  const reset = () => {
    setSearch("")
    setChannelId(null)
    invite.clearError()
  }
  return { provider, search, setSearch, channelId, setChannelId, invite, reset }
}

const focusOnMount = (input: HTMLInputElement | null) => input?.focus()

interface Props {
  readonly draft: ReturnType<typeof useInviteDraft>
  readonly productName: string
  readonly listsAddedLast?: boolean
  readonly onInviteStarted?: (channelId: string) => void
  /** After "Cancel", and after an invite that succeeded. */
  readonly onDone: () => void
}

/** The body and footer of a dialog that invites the bot to a channel. */
export const InviteForm = ({ draft, productName, listsAddedLast = false, onInviteStarted, onDone }: Props) => {
  const { channelId, invite, provider } = draft
  const all = useChatChannels(provider, true)
  const members = useChatChannels(provider).channels
  const filter = useDebouncedValue(draft.search, SEARCH_DEBOUNCE_MS).trim().toLowerCase()
  const rows = (all.channels ?? [])
    .filter(({ channelName }) => channelName.toLowerCase().includes(filter))
    .map((channel) => ({
      channel,
      isAdded: members?.some((member) => member.channelId === channel.channelId) ?? channel.botIsMember,
    }))
  if (listsAddedLast) rows.sort((a, b) => Number(a.isAdded) - Number(b.isAdded))

  const finish = () => {
    draft.reset()
    onDone()
  }
  const inviteChosen = async () => {
    if (channelId === null) return
    onInviteStarted?.(channelId)
    if ((await invite.run(channelId)).ok) finish()
  }

  return (
    <>
      <TextField
        ref={focusOnMount}
        type="search"
        label="Search channels"
        hideLabel
        placeholder="Search channels"
        value={draft.search}
        onChange={({ target }) => draft.setSearch(target.value)}
      />
      <div className="flex h-56 flex-col gap-0.5 overflow-y-auto">
        {all.loading ? (
          <FieldNote className="m-auto flex items-center gap-2">
            <Spinner size="sm" />
            Loading channels…
          </FieldNote>
        ) : all.error ? (
          <FailureNotice retryLabel="Retry" onRetry={all.refresh}>
            Unable to load channels. Please try again.
          </FailureNotice>
        ) : rows.length === 0 ? (
          <FieldNote className="m-auto">No matching channels.</FieldNote>
        ) : (
          rows.map(({ channel, isAdded }) => (
            <DestinationRow
              key={channel.channelId}
              icon="ph:hash"
              selected={channel.channelId === channelId}
              disabled={isAdded}
              trailing={isAdded && "Already added"}
              onSelect={() => draft.setChannelId(channel.channelId)}
            >
              {channel.channelName}
            </DestinationRow>
          ))
        )}
      </div>
      {listsAddedLast && Boolean(all.channels?.length) && (
        <p className="type-micro text-muted-foreground">
          Channels {productName} has already been added to are disabled.
        </p>
      )}
      {invite.error !== null && (
        <FailureNotice>{refusalText(invite.error, `Failed to invite ${productName} to channel`)}</FailureNotice>
      )}
      <DialogFooter>
        <Button variant="ghost" onClick={finish}>
          Cancel
        </Button>
        <Button disabled={channelId === null || invite.isPending} onClick={() => void inviteChosen()}>
          {invite.isPending ? "Inviting…" : `Invite ${productName}`}
        </Button>
      </DialogFooter>
    </>
  )
}
