/*
 * Fills the suggestions tab when there are no cards to draw: a spinner while they load, or a
 * notice once it is known that there are none.
 */
import { Icon } from "#design-system/icons/icon.tsx"
import { LiveDot } from "#design-system/status/live-dot.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { TabNotice } from "../tab-notice.tsx"

export const SuggestionsLoading = () => (
  <div className="flex justify-center py-14">
    <Spinner label="Loading suggestions" />
  </div>
)

/**
 * Both lists pass their `isActive` here, so a live call reads as listening and a finished one as
 * simply empty.
 */
export const NoSuggestions = ({ isCallLive }: { readonly isCallLive: boolean }) => (
  <TabNotice>
    <Icon icon="ph:lightbulb" width={24} />
    {isCallLive ? (
      <>
        <p className="max-w-xs">
          I'm here with you during this call. I'll listen in and offer quiet guidance when it's helpful.
        </p>
        <p className="flex items-center gap-2 type-compact-button text-foreground">
          <LiveDot />
          Listening for key moments…
        </p>
      </>
    ) : (
      <p>No suggestions yet.</p>
    )}
  </TabNotice>
)
