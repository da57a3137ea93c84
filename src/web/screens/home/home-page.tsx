import { Badge } from "#design-system/status/badge.tsx"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag, useFlagsSettled } from "#web/base/flags/use-feature-flag.ts"
import { useStartThread } from "#web/conversation/new-thread/use-start-thread.ts"
import { useNotetakerAvailability } from "#web/desktop/recording/use-notetaker-availability.ts"
import { useRequestedMeetings } from "#web/desktop/recording/use-requested-meetings.ts"
import { activateMeeting, useMeetingActions } from "#web/meetings/actions/meeting-actions-context.tsx"
import { isDayNote } from "#web/meetings/calendar/meeting-times.ts"
import { OnYourCalendar } from "#web/meetings/list/on-your-calendar.tsx"
import { useCalendarFeed } from "#web/meetings/list/use-calendar-feed.ts"
import type { HomeActivation } from "./activation/home-activation.ts"
import { useHomeActivation } from "./activation/use-home-activation.ts"
import { useActivationAnalytics } from "./activation/use-activation-analytics.ts"
import { activationGreeting } from "./greeting.ts"
import { HomeCallEntry } from "./home-call-entry.ts"
import { Greeting, HeadingPlaceholder } from "./home-heading.tsx"
import { HomeLayout } from "./home-layout.tsx"
import { HomeFlagsSkeleton, PromptsPlaceholder } from "./home-placeholders.tsx"
import { RotatingGreeting } from "./rotating-greeting.tsx"
import { HomeCallRow } from "./rows/home-call-row.tsx"
import { useCallRows } from "./rows/use-call-rows.ts"
import { type OfferedPrompt, StarterPrompts } from "./starter-prompt-list.tsx"
import { STARTER_PROMPTS, type StarterPrompt } from "./starter-prompts.ts"
import { useHomeViewed } from "./use-home-viewed.ts"
import { useStarterPromptText } from "./use-starter-prompt-text.ts"

/** The meetings as the desktop app shows them, each with the state of its call. */
const DesktopCalendar = ({ isRefreshed }: { readonly isRefreshed: boolean }) => {
  const feed = useCalendarFeed()
  const rows = useCallRows(feed.meetings, useClock())
  const actions = useMeetingActions()
  const { recordingMode } = useNotetakerAvailability()
  const requestedMeetings = useRequestedMeetings()

  const visible = [...rows.values()].filter(({ state }) => state.kind !== "gone")
  const firstUpcoming = visible.find(({ meeting, state }) => state.kind === "upcoming" && !isDayNote(meeting))
  return (
    <OnYourCalendar
      {...feed}
      meetings={visible.map(({ meeting }) => meeting)}
      onActivateMeeting={(meeting, kind) => activateMeeting(actions, meeting, kind)}
      resolveImminentCta={actions.resolveImminentCta}
      renderRow={({ id }) => {
        const row = rows.get(id)
        const isFirstUpcoming = row === firstUpcoming
        const ctx = { isFirstUpcoming, defaultMode: recordingMode, meetings: feed.meetings, actions, requestedMeetings }
        return row && <HomeCallRow row={row} ctx={ctx} />
      }}
      scrollToMeetingId={isRefreshed ? firstUpcoming?.meeting.id : null}
      titleAccessory={recordingMode === "notetaker" && <Badge variant="outline">Notetaker on</Badge>}
      actions={<HomeCallEntry context={{ kind: "home" }} />}
    />
  )
}

const offeredPrompts = ({ prompts }: HomeActivation): ReadonlyArray<OfferedPrompt> =>
  prompts.flatMap(({ key, lockLabel: lockedLabel }) => {
    const prompt = STARTER_PROMPTS.find(({ promptKey }) => promptKey === key)
    return prompt ? { ...prompt, lockedLabel } : []
  })

/** The home of the desktop app, which offers more with each of the first recorded calls. */
export const HomePage = () => {
  const start = useStartThread()
  const progress = useHomeActivation()
  const promptText = useStarterPromptText()
  const isRefreshed = useFeatureFlag(FEATURE_FLAGS.ENABLE_CONVERSATIONAL_ONBOARDING)
  const areFlagsSettled = useFlagsSettled()
  useHomeViewed(start.isOnboardingComplete)
  useActivationAnalytics(progress, !isRefreshed)
  if (!start.isOnboardingComplete) return null
  if (!areFlagsSettled) return <HomeFlagsSkeleton />

  const choosePrompt = (prompt: StarterPrompt) => {
    getAnalytics().trackEvent("desktop.home.quickprompt.invoked", { prompt_key: prompt.promptKey })
    void start.startThread({ title: prompt.title, initialMessage: promptText(prompt) })
  }
  const { activation, isIndeterminate } = progress
  const prompts = { onSelect: choosePrompt, disabled: start.isCreating }

  const greeting = () => {
    if (isRefreshed) return <RotatingGreeting start={start} />
    if (isIndeterminate) return <HeadingPlaceholder lines={2} />
    return <Greeting start={start} greet={(name) => activationGreeting(activation.effectiveCompletedCallCount, name)} />
  }
  const starters = () => {
    if (isRefreshed) return <StarterPrompts {...prompts} />
    if (isIndeterminate) return <PromptsPlaceholder />
    return (
      <StarterPrompts
        {...prompts}
        actions={offeredPrompts(activation)}
        title={activation.sectionTitle}
        subtitle={activation.sectionSubtitle}
      />
    )
  }
  return (
    <HomeLayout start={start} hasComposer={isRefreshed || activation.chatInputVisible}>
      {greeting()}
      <DesktopCalendar isRefreshed={isRefreshed} />
      {starters()}
    </HomeLayout>
  )
}
