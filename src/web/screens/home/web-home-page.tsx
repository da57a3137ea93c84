import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { useStartThread } from "#web/conversation/new-thread/use-start-thread.ts"
import { activateMeeting, useMeetingActions } from "#web/meetings/actions/meeting-actions-context.tsx"
import { OnYourCalendar } from "#web/meetings/list/on-your-calendar.tsx"
import { useCalendarFeed } from "#web/meetings/list/use-calendar-feed.ts"
import { useWebCallPreferenceTune } from "#web/meetings/preferences/use-web-call-preference-tune.tsx"
import { useWelcomeParam } from "./coachmark/use-welcome-param.ts"
import { HomeCallEntry } from "./home-call-entry.ts"
import { Greeting } from "./home-heading.tsx"
import { HomeLayout } from "./home-layout.tsx"
import { useCapturedMeetingRows } from "./rows/use-captured-meeting-rows.ts"
import { StarterPrompts } from "./starter-prompt-list.tsx"
import { useHomeViewed } from "./use-home-viewed.ts"
import { useStarterPromptText } from "./use-starter-prompt-text.ts"

const NextMeetingCoachmark = optionalOnDemand(
  async () => (await import("./coachmark/next-meeting-coachmark.tsx")).NextMeetingCoachmark,
)

const WebCalendar = ({ isWelcome }: { readonly isWelcome: boolean }) => {
  const feed = useCalendarFeed()
  const actions = useMeetingActions()
  const captured = useCapturedMeetingRows(feed.meetings)
  const renderTune = useWebCallPreferenceTune(feed.meetings)
  return (
    <>
      <OnYourCalendar
        {...feed}
        {...captured}
        resolveImminentCta={actions.resolveImminentCta}
        onActivateMeeting={(meeting, kind) => activateMeeting(actions, meeting, kind)}
        renderTune={renderTune}
        actions={<HomeCallEntry context={{ kind: "home" }} />}
      />
      {isWelcome && <NextMeetingCoachmark show={!feed.isLoading} />}
    </>
  )
}

interface Props {
  /** The page was opened right after the first steps in a browser. */
  readonly isWelcome?: boolean
}

/** The home of a browser, where nothing is held back. */
export const WebHomePage = ({ isWelcome = false }: Props) => {
  const start = useStartThread()
  const promptText = useStarterPromptText()
  const wasWelcomed = useWelcomeParam(isWelcome)
  useHomeViewed(start.isOnboardingComplete)
  if (!start.isOnboardingComplete) return null
  return (
    <HomeLayout start={start} hasComposer>
      <Greeting start={start} greet={(name) => `Welcome, ${name}. Let's get to work.`} />
      <WebCalendar isWelcome={wasWelcomed} />
      <StarterPrompts
        disabled={start.isCreating}
        onSelect={(prompt) => void start.startThread({ title: prompt.title, initialMessage: promptText(prompt) })}
      />
    </HomeLayout>
  )
}
