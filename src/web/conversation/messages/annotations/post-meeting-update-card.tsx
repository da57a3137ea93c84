import { useAtom } from "@effect/atom-react"
import { Schema } from "effect"
import { type ReactNode, useId } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { persistedAtom } from "#web/base/storage/persisted-atom.ts"
import { UPDATE_RECORDING_BLOCKED_TEXT } from "#web/desktop/updates/update-texts.ts"
import { useUpdateState } from "#web/desktop/updates/use-update-state.ts"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { CARD_SURFACE } from "#web/library/cards/card-classes.ts"
import { useRestartWindowFree } from "./restart-window.ts"

export const POST_MEETING_UPDATE_DISMISSED_KEY = "orvo.desktop.postMeetingUpdate.dismissedVersion"

const dismissedVersionAtom = persistedAtom({
  key: POST_MEETING_UPDATE_DISMISSED_KEY,
  schema: Schema.String,
  defaultValue: null,
  followsOtherWindows: true,
})

type UpdateState = ReturnType<typeof useUpdateState>

const statusOf = ({ installBlocked, mode }: UpdateState): string => {
  if (installBlocked) return UPDATE_RECORDING_BLOCKED_TEXT
  return mode === "auto-stage"
    ? `Restart now to install the latest version, or it installs the next time you quit ${PRODUCT_NAME}.`
    : `Restart ${PRODUCT_NAME} to install the latest version.`
}

interface PostMeetingUpdateCardProps {
  /** When the call's summary was posted. */
  readonly postedAt?: string | undefined
  readonly calendarEventId?: string | null | undefined
  readonly renderMessage: (text: string, card: ReactNode) => ReactNode
}

interface OfferProps extends PostMeetingUpdateCardProps {
  readonly update: UpdateState
  readonly onDismiss: () => void
}

/** Apart from its parent, so that the calendar is read only while there is an update to offer. */
const Offer = ({ postedAt, calendarEventId = null, renderMessage, update, onDismiss }: OfferProps) => {
  const headingId = useId()
  if (!useRestartWindowFree(postedAt, calendarEventId)) return null

  const { install, installing } = update
  return renderMessage(
    `There's a new version of ${PRODUCT_NAME}.`,
    <section aria-labelledby={headingId} className={cn("flex items-start gap-3 p-4", CARD_SURFACE)}>
      <IconTile>
        <Icon icon="ph:arrows-clockwise" />
      </IconTile>
      <div className="min-w-0 flex-1">
        <h3 id={headingId} className="type-button leading-5">
          An update is ready
        </h3>
        <p aria-live="polite" className="type-helper text-muted-foreground">
          {statusOf(update)}
        </p>
        <Button
          type="button"
          variant="outline"
          className="mt-3"
          disabled={installing}
          aria-busy={installing}
          onClick={install}
        >
          {installing ? "Restarting…" : "Restart"}
        </Button>
      </div>
      <Button type="button" variant="ghost" size="icon-sm" aria-label="Dismiss" onClick={onDismiss}>
        <Icon icon="ph:x" width={14} />
      </Button>
    </section>,
  )
}

/** Offers a restart for a downloaded update after a call, when the user is free. A browser never has one. */
export const PostMeetingUpdateCard = (props: PostMeetingUpdateCardProps) => {
  const update = useUpdateState()
  const [dismissedVersion, dismiss] = useAtom(dismissedVersionAtom)
  const { readyVersion } = update
  if (readyVersion === null || readyVersion === dismissedVersion) return null
  return <Offer {...props} update={update} onDismiss={() => dismiss(readyVersion)} />
}
