import { WorkspaceId } from "#contract/common/identifiers.ts"
import type { ManualStartContext } from "#contract/capture/manual-start.ts"
import { START_REQUESTED_LABEL } from "#contract/capture/requested-start-texts.ts"
import { START_TRANSCRIBING_LABEL } from "#contract/overlay/call-card.ts"
import { Button, type ButtonProps } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
import { useNotetakerAvailability } from "#web/desktop/recording/use-notetaker-availability.ts"
import { useRequestedMeetings } from "#web/desktop/recording/use-requested-meetings.ts"
import { useStartTranscribing } from "#web/desktop/recording/use-start-transcribing.tsx"
import { useThreadStart } from "./use-thread-start.ts"

/** The screen that the button is on, which decides the thread that a recording goes into. */
export type CaptureEntryContext =
  | { readonly kind: "thread"; readonly threadId: string }
  | { readonly kind: "workspace"; readonly workspaceId: string | null }
  | { readonly kind: "home" }
  | { readonly kind: "threads_list" }

/** Null until it is known. */
const useStartContext = (context: CaptureEntryContext): ManualStartContext | null => {
  const threadStart = useThreadStart(context.kind === "thread" ? context.threadId : null)
  if (context.kind === "thread") return threadStart
  if (context.kind !== "workspace") return context
  return { kind: "workspace", workspaceId: context.workspaceId === null ? null : WorkspaceId.make(context.workspaceId) }
}

const EntryButton = ({ asNotetaker, className, ...props }: ButtonProps & { readonly asNotetaker: boolean }) => (
  <Button variant="outline" className={cn("px-3 max-md:hidden", className)} {...props}>
    <Icon icon={asNotetaker ? "ph:waveform" : "ph:video-camera"} />
    <span className="@max-[12rem]/header:sr-only">{asNotetaker ? START_TRANSCRIBING_LABEL : "Add Orvo to call"}</span>
  </Button>
)

interface Props {
  readonly context: CaptureEntryContext
  readonly onAddOrvoToCall?: (() => void) | undefined
  readonly hasActiveSession?: boolean | undefined
  readonly className?: string | undefined
  /** On the practice call's screen, where nothing real is started. */
  readonly practice?: { readonly orvoBroughtOn: boolean; readonly onBroughtOn: () => void } | undefined
}

/** Brings Orvo into a call in the way that the user has chosen: on this computer, or as a bot. */
export const CaptureEntryButton = ({
  context,
  onAddOrvoToCall,
  hasActiveSession = false,
  className,
  practice,
}: Props) => {
  const { available, isNotetaker, recordingMode } = useNotetakerAvailability()
  const { isStarting, startTranscribing } = useStartTranscribing()
  const startContext = useStartContext(context)
  const requestedMeetings = useRequestedMeetings()
  if (isDesktopApp() && recordingMode === null) return null
  const look = { asNotetaker: isDesktopApp() && isNotetaker, className }

  if (practice) return practice.orvoBroughtOn ? null : <EntryButton {...look} onClick={() => practice.onBroughtOn()} />
  const bringOrvo = look.asNotetaker
    ? available && startContext && (() => void startTranscribing(startContext))
    : !hasActiveSession && onAddOrvoToCall
  const meetingId = startContext?.kind === "thread" ? startContext.calendarEventId : null
  return (
    <>
      {meetingId && requestedMeetings.includes(meetingId) && (
        <output className="mr-3 type-helper whitespace-nowrap text-muted-foreground max-md:hidden @max-[19rem]/header:sr-only">
          {START_REQUESTED_LABEL}
        </output>
      )}
      {bringOrvo && <EntryButton {...look} disabled={isStarting} onClick={() => bringOrvo()} />}
    </>
  )
}
