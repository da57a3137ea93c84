import { useAtom, useAtomSet } from "@effect/atom-react"
import { memo, useCallback, useEffect, useEffectEvent, useLayoutEffect, useState } from "react"
import { useWindowFocus } from "#design-system/hooks/use-window-focus.ts"
import { LiveAnnouncer } from "#design-system/status/live-announcer.tsx"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { MeetingCompanionCard } from "#web/companion/panel/card/meeting-companion-card.tsx"
import { CallBotSidePanel } from "#web/companion/panel/side/call-bot-side-panel.tsx"
import { GAP_PROMPT_COPY } from "#web/companion/prompts/gap-rules.ts"
import { preparedWorkKinds } from "#web/companion/stage/prepared-work.ts"
import { promptSurface } from "#web/companion/stage/prompt-surface.ts"
import type { ThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import { MessageAnnouncer } from "#web/conversation/messages/announcements/message-announcer.tsx"
import { useMissedMessages } from "#web/conversation/thread/use-missed-messages.ts"
import { useThreadLiveCall } from "#web/conversation/thread/use-thread-live-call.ts"
import { useOnCallActionsEnabled } from "#web/desktop/recording/recording-flags.ts"
import { useMeetingAgenda } from "#web/library/agenda/use-meeting-agenda.ts"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { threadInFocusAtom, unheardThreadIdAtom } from "#web/threads/nav/open-thread.ts"
import { usePracticeCall } from "#web/threads/practice/use-practice-call.ts"
import { shouldShowCaptureIndicator } from "../call/call-entry-rules.ts"
import { useSilentCallGuidance } from "../call/silent-call-guidance.ts"
import { ThreadCallHost } from "../call/thread-call-host.tsx"
import { NO_CALL } from "../call/thread-call.ts"
import { useAnnouncedAgenda } from "../call/use-announced-agenda.ts"
import { useCallWithoutActions } from "../call/use-call-without-actions.ts"
import { useMessageTools } from "../messages/use-message-tools.ts"
import { SideSurfaces } from "../side/side-surfaces.tsx"
import { useSideSurfaces } from "../side/use-side-surfaces.ts"
import { PracticeAnnouncer } from "./practice-announcer.tsx"
import type { ThreadTools } from "./thread-tools.ts"
import { useHeaderCall } from "./use-header-call.ts"
import { useThreadRefresh } from "./use-thread-refresh.ts"
import { useToldValue } from "./use-told-value.ts"

const NO_AGENDA = { agenda: null, isLoading: false, hasError: false }

export interface ThreadToolsHostProps {
  readonly threadId: string
  readonly workspaceId: string | null
  readonly conversation: ThreadConversation
  /** The stored messages that are shown, oldest first. */
  readonly messages: ReadonlyArray<DisplayMessage>
  readonly messagesLoading: boolean
  readonly isQuestionOpen: boolean
  readonly onRefreshMessages: () => void
  /** Answers whether the text was sent. */
  readonly send: (text: string) => boolean
  readonly openArtifactId: string | null
  readonly onArtifactOpened: () => void
  readonly onChange: (tools: ThreadTools) => void
}

/**
 * Renders the side panels and reports everything else by `onChange`. Must be the last child of a positioned row.
 * Memoised, because the screen renders again for each report with something new in it, such as an inline function.
 */
export const ThreadToolsHost = memo(function ThreadToolsHost(props: ThreadToolsHostProps) {
  const { conversation, messages, messagesLoading, onChange, onRefreshMessages, send, threadId, workspaceId } = props
  const { isGenerating } = conversation.agent
  useThreadRefresh({ threadId, isGenerating, onRefreshMessages })
  useMissedMessages({ threadId, messages, isGenerating, onRefreshMessages })
  const onCallActionsEnabled = useOnCallActionsEnabled()
  const isAgendaOn = useFeatureFlag(FEATURE_FLAGS.AGENDA_MODE_ENABLED)
  const isRecordedNow = useActiveMeeting().activeMeeting?.threadId === threadId
  const agenda = useMeetingAgenda(isAgendaOn ? threadId : null, isRecordedNow)
  const agendaState = isAgendaOn ? agenda : null
  useAnnouncedAgenda(agenda, messages)
  const setAddDialogOpen = useAtomSet(addOrvoModalOpenAtom)
  const [toldCall, tellCall] = useToldValue(threadId, NO_CALL)
  const openAddDialog = useCallback(() => setAddDialogOpen(true), [setAddDialogOpen])
  const callWithoutActions = useCallWithoutActions(threadId, {
    onPracticeStep: () => {
      onRefreshMessages()
      agendaState?.refresh()
    },
    onAddWithoutLink: openAddDialog,
  })
  const call = onCallActionsEnabled ? toldCall : callWithoutActions
  const isPractice = usePracticeCall(threadId).practice
  const isBusy = isGenerating || call.isBusy
  const [unheardThreadId, setUnheardThreadId] = useAtom(unheardThreadIdAtom)
  useEffect(() => {
    if (unheardThreadId === threadId) setUnheardThreadId(null)
  }, [setUnheardThreadId, threadId, unheardThreadId])
  const setThreadInFocus = useAtomSet(threadInFocusAtom)
  const hasFocus = useWindowFocus()
  useEffect(() => {
    setThreadInFocus(hasFocus ? threadId : null)
    return () => setThreadInFocus(null)
  }, [hasFocus, setThreadInFocus, threadId])

  const refreshAgenda = useEffectEvent(() => {
    if (isAgendaOn && !agenda.isLoading) agenda.refresh()
  })
  useEffect(() => {
    if (!isBusy) refreshAgenda()
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each thread has an agenda of its own
  }, [threadId, isBusy])

  // An open transcript closes when its call ends, and when the thread gets another call.
  const transcriptKey = `${threadId} ${call.sessionId} ${call.callState}`
  const [openTranscriptKey, setOpenTranscriptKey] = useState<string | null>(null)
  const { setTranscriptOpen } = useStableHandlers({
    setTranscriptOpen: (isOpen: boolean): void => setOpenTranscriptKey(isOpen ? transcriptKey : null),
  })

  const side = useSideSurfaces({
    threadId,
    workspaceId,
    messages,
    onCallActionsEnabled,
    agendaState,
    call,
    openArtifactId: props.openArtifactId,
    onArtifactOpened: props.onArtifactOpened,
    onOpenTranscript: () => setTranscriptOpen(true),
  })
  const { tools, visibleMessages } = useMessageTools({
    ...props,
    call,
    side,
    onCallActionsEnabled,
    agendaState,
    isBusy,
  })

  const { stage } = call
  const hasCaptureIndicator = onCallActionsEnabled && shouldShowCaptureIndicator(call)
  const headerCall = useHeaderCall({
    threadId,
    call,
    onCallActionsEnabled,
    canvasOpen: side.canvasOpen,
    hasCaptureIndicator,
    agendaState,
    isBusy,
    openAgenda: side.openAgenda,
    createAgenda: () => void send("Create agenda"),
  })
  const silentCall = useSilentCallGuidance(threadId, call)
  const surface = promptSurface({
    callState: call.callState,
    isUpcoming: stage.stage === "upcoming",
    isLiveMeeting: stage.stage === "live",
    isDontRecord: stage.isNotRecorded,
  })
  const threadCall = useThreadLiveCall(threadId)
  const shownSilentCall = surface === "composer" ? null : silentCall
  // A bot's call still counts as the thread's own for an hour after its end, but nobody needs a greeting on it.
  const liveCall = { ...threadCall, hasLiveCall: threadCall.hasLiveCall && stage.stage !== "ended" }

  useLayoutEffect(() =>
    onChange({
      ...tools,
      call,
      artifactMap: side.artifactMap,
      resolutionMap: side.resolutionMap,
      header: {
        ...headerCall,
        sourcesOpen: side.isRailOpen,
        onToggleSources: side.toggleSources,
        onAddOrvoToCall: call.addToCall,
      },
      liveCall,
      silentCall: shownSilentCall,
      preparedWork: preparedWorkKinds(agendaState ?? NO_AGENDA),
      hasCaptureIndicator,
      isTranscriptOpen: openTranscriptKey === transcriptKey,
      setTranscriptOpen,
    }),
  )

  return (
    <>
      {onCallActionsEnabled && (
        <ThreadCallHost
          threadId={threadId}
          messages={messages}
          messagesLoading={messagesLoading}
          agendaState={agendaState}
          isGenerating={isGenerating}
          isQuestionOpen={props.isQuestionOpen}
          surface="chat"
          onRefreshMessages={onRefreshMessages}
          send={send}
          onAddWithoutLink={openAddDialog}
          onChange={tellCall}
        />
      )}
      {isPractice && <PracticeAnnouncer key={`practice ${threadId}`} agenda={agenda.agenda} />}
      <MessageAnnouncer
        key={threadId}
        // What is there at first isn't read out, but in a new thread it may already hold the first reply.
        messages={unheardThreadId === threadId ? [] : visibleMessages}
        messagesLoading={messagesLoading}
        artifactMap={side.artifactMap}
      />
      {/* The prompt's own region appears together with its text, and so may stay silent. */}
      <LiveAnnouncer text={shownSilentCall?.status === "active" ? GAP_PROMPT_COPY.notRecording.message : ""} />
      <SideSurfaces {...side.surfaces} />
      {!onCallActionsEnabled &&
        (isAgendaOn ? (
          <MeetingCompanionCard
            threadId={threadId}
            agendaState={agenda}
            agendaRequest={side.agendaRequestCount}
            onCloseAgenda={side.closeAgenda}
          />
        ) : (
          <CallBotSidePanel threadId={threadId} />
        ))}
    </>
  )
})
