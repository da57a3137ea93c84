import { type FocusEvent, type SyntheticEvent, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { isAcceptableMeetingUrl } from "#contract/meeting-link/meeting-key.ts"
import { detectMeetingPlatform } from "#contract/meeting-link/platforms.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Dialog, DialogContent, DialogDescription, DialogHeader, DialogTitle } from "#design-system/dialogs/dialog.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { getAnalytics } from "#web/base/analytics/analytics.ts"

export const INVALID_MEETING_LINK_TEXT = "Enter a valid Zoom, Google Meet, Teams, WebEx, or GoToMeeting link"

/** The backend's limit. */
const MAX_NAME_LENGTH = 512

interface Props {
  readonly open: boolean
  readonly onOpenChange: (open: boolean) => void
  /** The dialog doesn't close itself: it stays open when the join fails. */
  readonly onConfirm: (meetingLink: string, intent: "transcribe", meetingName: string) => void
  readonly isJoining?: boolean | undefined
  readonly error?: string | undefined
}

const isWrongLink = (link: string): boolean => link !== "" && !isAcceptableMeetingUrl(link)

/** Mounted at each opening of the dialog, so its fields start empty. */
const AddToCallForm = ({ open, onConfirm, isJoining = false, error }: Props) => {
  const [linkText, setLinkText] = useState("")
  const [name, setName] = useState("")
  const [showsLinkError, setShowsLinkError] = useState(false)
  const link = linkText.trim()

  const changeLink = (text: string) => {
    setLinkText(text)
    // Typing only ever takes the error away: a link is wrong until its last character.
    if (!isWrongLink(text.trim())) setShowsLinkError(false)
  }

  const checkLink = ({ relatedTarget }: FocusEvent) => {
    // The error would move the button away from under a click that has begun.
    if (!(relatedTarget instanceof HTMLButtonElement)) setShowsLinkError(isWrongLink(link))
  }

  const submit = (event: SyntheticEvent) => {
    event.preventDefault()
    if (!open || link === "" || isJoining) return // The form is still there while the dialog fades.
    if (!isWrongLink(link)) return onConfirm(link, "transcribe", name.trim())
    setShowsLinkError(true)
    getAnalytics().trackEvent("callbot.meetinglink.invalid", { platform: detectMeetingPlatform(link) })
  }

  return (
    // The browser's own validation of a URL field would hide our error message.
    <form
      noValidate
      className="flex flex-col gap-4 [&_input]:placeholder:type-helper [&_input]:placeholder:tracking-tight"
      onSubmit={submit}
    >
      <TextField
        label="Meeting link"
        type="url"
        required
        autoComplete="off"
        placeholder="Paste Zoom, Meet, Teams, WebEx, or GoToMeeting link"
        value={linkText}
        disabled={isJoining}
        error={showsLinkError && INVALID_MEETING_LINK_TEXT}
        onChange={(event) => changeLink(event.target.value)}
        onBlur={checkLink}
      />
      <TextField
        label={
          <>
            Meeting name <span className="text-muted-foreground">(optional)</span>
          </>
        }
        autoComplete="off"
        maxLength={MAX_NAME_LENGTH}
        placeholder="e.g. Pellowby Renewal Call"
        value={name}
        disabled={isJoining}
        onChange={(event) => setName(event.target.value)}
      />
      {error && <FieldNote isError>{error}</FieldNote>}
      <Button
        type="submit"
        className="mt-2 w-full"
        disabled={link === "" || isJoining}
        aria-label={isJoining ? `Adding ${PRODUCT_NAME} to the call` : undefined}
      >
        {isJoining && <Spinner size="sm" className="text-current" />}
        {isJoining ? "Adding..." : `Add ${PRODUCT_NAME} to call`}
      </Button>
    </form>
  )
}

export const AddOrvoToCallDialog = (props: Props) => (
  <Dialog open={props.open} onOpenChange={props.onOpenChange}>
    <DialogContent className="sm:max-w-[420px]">
      <DialogHeader>
        <DialogTitle className="font-semibold">Add {PRODUCT_NAME} to a call</DialogTitle>
        <DialogDescription>
          {PRODUCT_NAME} joins in listen-only mode to transcribe and provide private suggestions.
        </DialogDescription>
      </DialogHeader>
      <AddToCallForm {...props} />
    </DialogContent>
  </Dialog>
)
