import { type ReactNode, useState } from "react"
import { useUserProfile } from "#web/account/user-profile.ts"
import { optionalOnDemand } from "#web/base/code-on-demand.tsx"
import { FEATURE_FLAGS } from "#web/base/flags/feature-flags.ts"
import { useFeatureFlag } from "#web/base/flags/use-feature-flag.ts"
import { useStableHandlers } from "#web/base/use-stable-handlers.ts"
import { preparedWorkKinds } from "#web/companion/stage/prepared-work.ts"
import { promptSurface } from "#web/companion/stage/prompt-surface.ts"
import { focusActiveComposer } from "#web/conversation/composer/composer-focus.ts"
import { useVoiceModality } from "#web/conversation/composer/use-voice-modality.ts"
import type { FirstTurnOptions } from "#web/conversation/engine/use-first-turn.ts"
import { useThreadConversation } from "#web/conversation/engine/use-thread-conversation.ts"
import type { MessageListProps } from "#web/conversation/messages/list/message-list.tsx"
import { useStagePrompts } from "#web/conversation/thread/use-stage-prompts.ts"
import { useThreadLiveCall } from "#web/conversation/thread/use-thread-live-call.ts"
import { useOnCallActionsEnabled } from "#web/desktop/recording/recording-flags.ts"
import { useMeetingAgenda } from "#web/library/agenda/use-meeting-agenda.ts"
import { useActiveMeeting } from "#web/meetings/live/use-active-meeting.ts"
import type { DisplayMessage } from "#web/threads/messages/display-message.ts"
import { shouldShowCaptureIndicator } from "./call/call-entry-rules.ts"
import { useSilentCallGuidance } from "./call/silent-call-guidance.tsx"
import { useHeldCall } from "./call/use-held-call.ts"
import { ThreadHeader } from "./header/thread-header.tsx"
import { useThreadMessages } from "./messages/use-thread-messages.ts"
import { SideSurfaces } from "./side/side-surfaces.tsx"
import { useSideSurfaces } from "./side/use-side-surfaces.ts"
import { CancelUnconfirmedNotice } from "./view/cancel-unconfirmed-notice.tsx"
import { ConversationLog } from "./view/conversation-log.tsx"
import { EmptyConversation } from "./view/empty-conversation.tsx"
import { ThreadComposer } from "./view/thread-composer.tsx"
import { useHeaderCall } from "./view/use-header-call.ts"
import { useOpenCallThread } from "./view/use-open-call-thread.ts"
import { useThreadMenu } from "./view/use-thread-menu.tsx"
import { useThreadRefresh } from "./view/use-thread-refresh.ts"
import { useAtomSet } from "@effect/atom-react"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"

// A thread can be read and answered before what its call needs has loaded.
const ThreadCallHost = optionalOnDemand(async () => (await import("./call/thread-call-host.tsx")).ThreadCallHost)
const CaptureSlot = optionalOnDemand(async () => (await import("./call/capture-slot.tsx")).CaptureSlot)
const PracticeAnnouncer = optionalOnDemand(
  async () => (await import("./view/practice-announcer.tsx")).PracticeAnnouncer,
)
const MeetingCompanionCard = optionalOnDemand(
  async () => (await import("#web/companion/panel/card/meeting-companion-card.tsx")).MeetingCompanionCard,
)
const CallBotSidePanel = optionalOnDemand(
  async () => (await import("#web/companion/panel/side/call-bot-side-panel.tsx")).CallBotSidePanel,
)

const NO_AGENDA = { agenda: null, isLoading: false, hasError: false }
const doNothing = (): void => {}

type OlderMessages = Pick<
  MessageListProps,
  "hasOlderMessages" | "isLoadingOlder" | "loadOlderError" | "onLoadOlderMessages"
>

export interface ThreadViewProps extends FirstTurnOptions {
  readonly threadId: string
  readonly threadTitle: string | null
  readonly breadcrumb?: ReactNode
  readonly workspaceId: string | null
  readonly calendarEventId: string | null
  /** The stored ones that are shown, oldest first. */
  readonly messages: ReadonlyArray<DisplayMessage>
  /** Every stored one. */
  readonly allMessages: ReadonlyArray<DisplayMessage>
  readonly olderMessages: OlderMessages
  readonly messagesLoading: boolean
  readonly onRefreshMessages: () => void
  readonly checkActiveGeneration: boolean
  /** An artifact that the URL names, until `onArtifactOpened` takes it away. */
  readonly openArtifactId?: string | null | undefined
  readonly onArtifactOpened?: (() => void) | undefined
  readonly onUploadComplete?: (() => void) | undefined
  /** False until the user has finished onboarding. */
  readonly showFeedback?: boolean | undefined
  readonly presentation?: "default" | "grouped" | undefined
}

/** A thread: its conversation, its call, and what stands beside them. It stays mounted when another thread is shown. */
export const ThreadView = (props: ThreadViewProps) => {
  const { messages, messagesLoading, onRefreshMessages, showFeedback = true, threadId, workspaceId } = props
  const onCallActionsEnabled = useOnCallActionsEnabled()
  const isAgendaOn = useFeatureFlag(FEATURE_FLAGS.AGENDA_MODE_ENABLED)
  const isRecordedNow = useActiveMeeting().activeMeeting?.threadId === threadId
  const agenda = useMeetingAgenda(isAgendaOn ? threadId : null, isRecordedNow)
  const agendaState = isAgendaOn ? agenda : null
  const setAddDialogOpen = useAtomSet(addOrvoModalOpenAtom)
  const liveCall = useThreadLiveCall(threadId)
  const openThread = useOpenCallThread()
  useVoiceModality()

  const { updateProfile } = useUserProfile()
  const conversation = useThreadConversation({
    ...props,
    onChatModalitySelected: () => void updateProfile({ defaultModality: "text" }),
  })
  const { agent, handleSend } = conversation
  const { call, holdCall } = useHeldCall(threadId)

  // The call's session may change under an open transcript, which then belongs to another call.
  const transcriptKey = `${threadId} ${call.sessionId}`
  const [openTranscriptKey, setOpenTranscriptKey] = useState<string | null>(null)
  const side = useSideSurfaces({
    threadId,
    workspaceId,
    messages,
    onCallActionsEnabled,
    agendaState,
    call,
    openArtifactId: props.openArtifactId ?? null,
    onArtifactOpened: props.onArtifactOpened ?? doNothing,
    onOpenTranscript: () => setOpenTranscriptKey(transcriptKey),
  })
  const { isBusy, list, reply, sequence, visibleMessages } = useThreadMessages({
    threadId,
    conversation,
    call,
    side,
    onCallActionsEnabled,
    agendaState,
    messages,
    allMessages: props.allMessages,
    onRefreshMessages,
  })
  useThreadRefresh({ threadId, agendaState, isBusy, isGenerating: agent.isGenerating, onRefreshMessages })

  const { openAddDialog, send } = useStableHandlers({
    openAddDialog: (): void => setAddDialogOpen(true),
    send: (text: string): boolean => handleSend(text),
  })
  const { stage } = call
  const stagePrompts = useStagePrompts({
    stage: stage.settled ? stage.stage : null,
    notRecorded: call.isNotRecorded,
    stageBeganAt: stage.stageBeganAt,
    messages: messagesLoading ? null : visibleMessages,
    work: preparedWorkKinds(agendaState ?? NO_AGENDA),
    hasEmptyArea: true,
    questionSequenceOpen: sequence !== null,
    disabled: isBusy,
    send,
    focusComposer: focusActiveComposer,
  })
  const surface = promptSurface({
    callState: call.callState,
    isUpcoming: stage.stage === "upcoming",
    isLiveMeeting: stage.stage === "live",
    isDontRecord: call.isNotRecorded,
  })
  const silentCallGuidance = useSilentCallGuidance(threadId, call)
  const guidance = surface === "composer" ? null : silentCallGuidance
  const isEmpty = visibleMessages.length === 0 && !agent.isGenerating && !agent.isStreaming && !agent.error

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
  const menu = useThreadMenu({ threadId, title: props.threadTitle, workspaceId })

  return (
    <div data-presentation={props.presentation ?? "default"} className="relative flex min-h-0 flex-1 overflow-clip">
      {onCallActionsEnabled && (
        <ThreadCallHost
          threadId={threadId}
          messages={messages}
          messagesLoading={messagesLoading}
          agendaState={agendaState}
          isGenerating={agent.isGenerating}
          isQuestionOpen={sequence !== null}
          surface="chat"
          onRefreshMessages={onRefreshMessages}
          send={send}
          onAddWithoutLink={openAddDialog}
          onOtherThreadHotkey={openThread}
          onChange={holdCall}
        />
      )}
      <div className="flex min-w-0 flex-1 flex-col">
        <ThreadHeader
          key={threadId}
          threadId={threadId}
          threadTitle={props.threadTitle}
          breadcrumb={props.breadcrumb}
          showFeedback={showFeedback}
          sourcesOpen={side.isRailOpen}
          onToggleSources={side.toggleSources}
          onAddOrvoToCall={onCallActionsEnabled ? call.addToCall : openAddDialog}
          {...headerCall}
          {...menu.handlers}
        />
        {menu.moveDialog}
        {isEmpty ? (
          <EmptyConversation
            liveCall={liveCall}
            prompts={stagePrompts.emptyArea}
            guidance={guidance}
            onStarterSelect={onCallActionsEnabled ? undefined : send}
          />
        ) : (
          <ConversationLog
            list={{ ...list, ...props.olderMessages, showFeedback, calendarEventId: props.calendarEventId }}
            reply={reply}
            lastStoredMessageId={messages.at(-1)?.id}
          />
        )}
        {agent.cancelUnconfirmed && <CancelUnconfirmedNotice />}
        {stage.practice && (
          <PracticeAnnouncer
            key={`practice ${threadId}`}
            messages={messages}
            messagesReady={!messagesLoading}
            agenda={agenda.agenda}
          />
        )}
        <ThreadComposer
          key={`composer ${threadId}`}
          threadId={threadId}
          workspaceId={workspaceId}
          conversation={conversation}
          call={call}
          isBusy={isBusy}
          sequence={sequence}
          prompts={stagePrompts.shelf.length > 0 ? [...call.prompts, ...stagePrompts.shelf] : call.prompts}
          visiblePromptCount={stagePrompts.active ? 2 : 1}
          guidance={isEmpty ? null : guidance}
          leadingSlot={
            hasCaptureIndicator && (
              <CaptureSlot
                threadId={threadId}
                call={call}
                isTranscriptOpen={openTranscriptKey === transcriptKey}
                onTranscriptOpenChange={(isOpen) => setOpenTranscriptKey(isOpen ? transcriptKey : null)}
              />
            )
          }
          onUploadComplete={props.onUploadComplete}
        />
      </div>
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
    </div>
  )
}
