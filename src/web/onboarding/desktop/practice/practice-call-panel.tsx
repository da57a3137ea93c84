import { type CSSProperties, type ReactNode, useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card, CardContent, CardHeader } from "#design-system/layout/card.tsx"
import { TabList, TabPanel } from "#design-system/layout/tabs.tsx"
import { LiveBadge } from "#design-system/status/live-badge.tsx"
import { LiveDot } from "#design-system/status/live-dot.tsx"
import { TabNotice } from "#web/companion/tab-notice.tsx"
import { type GuidePhase, SIMULATED_CALL_SUBTITLE } from "./practice-script.ts"
import { isOwnPracticeSegment, type PracticeSegment } from "./practice-segment.ts"
import { SampleSuggestionCard } from "./sample-suggestion-card.tsx"

export const SUGGESTIONS_TAB_FILL_MS = 5000

export type PracticePanelTab = "details" | "whisper" | "transcript"

const TABS = "practice-call"
const FILL_TIME = { "--fill": `${SUGGESTIONS_TAB_FILL_MS}ms` } as CSSProperties

const MicActiveIndicator = () => (
  <output aria-label="Mic level" className="flex items-center gap-2 type-compact-button">
    <LiveDot />
    Mic active
  </output>
)

const DetailsCard = ({ children, title }: { readonly title: string; readonly children: ReactNode }) => (
  <Card>
    <CardHeader className="pb-2">
      <h3 className="type-button">{title}</h3>
    </CardHeader>
    <CardContent className="grid gap-2 type-helper wrap-anywhere text-muted-foreground">{children}</CardContent>
  </Card>
)

const MeetingDetails = ({ callTitle, fullName }: Pick<PracticeCallPanelProps, "callTitle" | "fullName">) => (
  <div className="grid gap-3">
    <DetailsCard title="Meeting info">
      <p className="text-foreground">{callTitle}</p>
      <p>{SIMULATED_CALL_SUBTITLE}</p>
    </DetailsCard>
    <DetailsCard title="Participants">
      <p>{fullName} (you)</p>
      <p>{PRODUCT_NAME}</p>
    </DetailsCard>
  </div>
)

const PracticeTranscriptRow = ({
  fullName,
  segment,
}: {
  readonly fullName: string
  readonly segment: PracticeSegment
}) => {
  const name = isOwnPracticeSegment(segment) ? fullName : segment.speaker
  return (
    <li className="flex gap-3 py-1.5">
      <InitialsAvatar size="sm" name={name} />
      <div className="min-w-0 flex-1">
        <p className="mb-1 truncate type-button">{name}</p>
        <p
          dir="auto"
          className={`type-helper wrap-break-word ${segment.isFinal ? "" : "text-muted-foreground italic"}`}
        >
          {segment.isFinal ? segment.text : `${segment.text}…`}
        </p>
      </div>
    </li>
  )
}

const Transcript = ({ fullName, transcript }: Pick<PracticeCallPanelProps, "fullName" | "transcript">) =>
  transcript.length === 0 ? (
    <TabNotice>
      <Icon icon="ph:microphone" width={24} />
      Listening for your voice…
    </TabNotice>
  ) : (
    // Not a live region: a screen reader would speak the user's words into the microphone, which is open.
    <ol>
      {transcript.map((segment, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- a segment is replaced in its place or added at the end
        <PracticeTranscriptRow key={index} fullName={fullName} segment={segment} />
      ))}
    </ol>
  )

/**
 * Draws attention to the tab: its background slowly fills with the primary colour. The text changes colour quickly,
 * halfway through, because it would be unreadable between its two colours.
 */
const suggestionsTabClasses = (isHighlighted: boolean, isFilled: boolean, isActive: boolean): string | undefined => {
  if (!isHighlighted || isActive) return undefined
  if (!isFilled) return "bg-plate text-foreground"
  const fill = "[transition:background-color_var(--fill)_linear,color_300ms_linear_calc(var(--fill)/2)]"
  return `${fill} bg-primary text-primary-foreground hover:bg-primary-hover`
}

export interface PracticeCallPanelProps {
  readonly callTitle: string
  readonly fullName: string
  readonly transcript: ReadonlyArray<PracticeSegment>
  readonly activeTab: PracticePanelTab
  readonly onTabChange: (tab: PracticePanelTab) => void
  readonly guidePhase: GuidePhase
  readonly whisperTabFilled: boolean
  readonly whisperRevealed: boolean
  readonly onWhisperTabClick: () => void
}

/** What the companion shows beside a real call. */
export const PracticeCallPanel = (props: PracticeCallPanelProps) => {
  const { activeTab, callTitle, guidePhase, onTabChange, onWhisperTabClick, whisperRevealed, whisperTabFilled } = props
  const [isSampleDismissed, setSampleDismissed] = useState(false)
  const canOpenSuggestions = guidePhase === "whisper"
  const panels: Record<PracticePanelTab, ReactNode> = {
    details: <MeetingDetails {...props} />,
    whisper: whisperRevealed && (
      <SampleSuggestionCard isDismissed={isSampleDismissed} onDismiss={() => setSampleDismissed(true)} />
    ),
    transcript: <Transcript {...props} />,
  }
  return (
    <aside aria-label="Practice call details" className="flex min-h-0 min-w-0 flex-col bg-panel">
      <div className="grid gap-2 px-6 pt-5 pb-2">
        <h2 className="truncate type-title font-medium">{callTitle}</h2>
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 type-helper text-muted-foreground">
          <Icon icon="ph:waveform" />
          {SIMULATED_CALL_SUBTITLE}
          <LiveBadge>Live</LiveBadge>
        </div>
        <MicActiveIndicator />
      </div>
      <TabList
        label="Practice call panels"
        idBase={TABS}
        className="px-3"
        style={FILL_TIME}
        value={activeTab}
        onValueChange={(tab) => (tab === "whisper" ? onWhisperTabClick() : onTabChange(tab))}
        items={[
          { value: "details", label: "Meeting details" },
          {
            value: "whisper",
            label: "Live call suggestions",
            disabled: !canOpenSuggestions,
            className: suggestionsTabClasses(canOpenSuggestions, whisperTabFilled, activeTab === "whisper"),
          },
          { value: "transcript", label: "Transcript" },
        ]}
      />
      <TabPanel idBase={TABS} value={activeTab} className="min-h-0 flex-1 overflow-y-auto rounded-none p-6">
        {panels[activeTab]}
      </TabPanel>
    </aside>
  )
}
