/*
 * Connects the share dialog to its data: the access policy, the link activity, the roster search
 * and the viewer's identity. `ShareEntryDialog` owns the frame, the first focus and the Escape
 * handling, while the inner component holds the search text, the picks and the announcement.
 * Changes go out through `useArtifactAccess`, and the callbacks given to `invite` and `revoke`
 * update that local state.
 */
import { type ReactNode, useRef, useState } from "react"
import { Dialog, DialogContent } from "#design-system/dialogs/dialog.tsx"
import { LiveAnnouncer } from "#design-system/status/live-announcer.tsx"
import { useCurrentUserId } from "#web/account/current-user.ts"
import { useCurrentPersona } from "#web/account/team-persona.ts"
import type { AccessSummary, RosterMember } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { isKeyForOpenList } from "./invite-people-combobox.tsx"
import { ShareDialogView } from "./share-dialog-view.tsx"
import { canInvite, isShareAccessMode, showsLinkActivity, viewerCanOpen } from "./share-rules.ts"
import { useArtifactAccess } from "./use-artifact-access.ts"
import { useRosterSearch } from "./use-roster-search.ts"
import { useShareLinkActivity } from "./use-share-link.ts"

interface SharedEntry {
  readonly entryRef: EntryRef
  readonly name: string
  readonly access: AccessSummary
  readonly footerAction: ReactNode
}

/** Mounted only while the dialog is open, so closing it drops its reads, search text and selection. */
const OpenShareDialog = ({ entryRef, name, access, footerAction }: SharedEntry) => {
  const { failed, invite, pending, policy, revoke, setMode } = useArtifactAccess(entryRef)
  // Null stands for no entry to read, since the hook itself must be called on every render. Only
  // an owner whose entry has link access gets the activity.
  const activity = useShareLinkActivity(showsLinkActivity(policy) ? entryRef : null)
  const persona = useCurrentPersona()
  const viewerId = useCurrentUserId()
  const [query, setQuery] = useState("")
  const [picks, setPicks] = useState<ReadonlyArray<RosterMember>>([])
  // The typed text reaches the search only if the viewer may invite; for others the query stays
  // empty.
  const matches = useRosterSearch(canInvite(policy, persona) ? query : "")

  const [announcement, setAnnouncement] = useState("")
  const onInvite = () => {
    setAnnouncement("") // So that the same person can be announced twice.
    // The picks are cleared on success only, so a failed invitation can be sent again with the
    // same people. The callback can still name them after `setPicks([])`, because it reads the
    // `picks` of the render it was made in.
    invite(
      picks.map(({ userId }) => userId),
      () => {
        setPicks([])
        setAnnouncement(`Invited ${picks.map((person) => person.name).join(", ")}`)
      },
    )
  }
  const onRevoke = (userId: string) => {
    // Looked up before the request, as the policy may no longer list the person once access is
    // gone.
    const person = policy?.invitees.find((invitee) => invitee.userId === userId)
    setAnnouncement("")
    revoke(userId, () => setAnnouncement(`Removed access for ${person?.name}`))
  }
  const onModeChange = (mode: string) => {
    // The select hands back a plain string, so it is narrowed first. Choosing the current mode
    // sends nothing.
    if (isShareAccessMode(mode) && mode !== policy?.mode) setMode(mode)
  }

  // The footer action needs a viewer who can open the entry; while there is no policy, it appears
  // only after the read has failed.
  return (
    <>
      <LiveAnnouncer text={announcement} />
      <ShareDialogView
        name={name}
        access={access}
        policy={policy}
        failed={failed}
        persona={persona}
        activity={activity}
        controls={{
          pending,
          onModeChange,
          onRevoke,
          invitation: { query, onQueryChange: setQuery, matches, picks, onPicksChange: setPicks, onInvite },
        }}
        footerAction={(policy ? viewerCanOpen(policy, viewerId) : failed) && footerAction}
      />
    </>
  )
}

export interface ShareEntryDialogProps extends SharedEntry {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
}

export const ShareEntryDialog = ({ open, onOpenChange, ...entry }: ShareEntryDialogProps) => {
  const contentRef = useRef<HTMLDivElement>(null)
  return (
    <Dialog open={open} onOpenChange={onOpenChange}>
      <DialogContent
        ref={contentRef}
        // Anchored at its top, so that the controls stay in place while rows come and go below them.
        className="mt-[14dvh] max-h-[calc(86dvh-1rem)]"
        onOpenAutoFocus={(event) => {
          // The first control is replaced when the policy arrives.
          event.preventDefault()
          // The panel itself takes the focus, since it outlasts the controls inside it.
          contentRef.current?.focus()
        }}
        onEscapeKeyDown={(event) => isKeyForOpenList(event) && event.preventDefault()}
      >
        <OpenShareDialog {...entry} />
      </DialogContent>
    </Dialog>
  )
}
