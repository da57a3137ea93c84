/*
 * Walks the user through a practice call in two phases: first they speak and see their words in
 * the transcript, then a sample suggestion is shown. The `phase` state picks both the guide's
 * lines and the buttons, while `tab` sets the panel's open tab. `PracticeGuide` reports back when
 * its lines are out, which calls `onReady` and makes the skip button available. Leaving the first
 * phase ends the capture, and the sample then opens by a click on its tab or by a timer. The last
 * Continue button is what calls `onEnded`.
 */
import { useEffect, useEffectEvent, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import { useFocusRecovery } from "#design-system/hooks/use-focus-recovery.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { MeetingWindow } from "./meeting-window.tsx"
import { PracticeCallPanel, type PracticePanelTab } from "./practice-call-panel.tsx"
import { PracticeGuide } from "./practice-guide.tsx"
import { type GuidePhase, guideLinesFor, practiceCallTitle, practiceNames } from "./practice-script.ts"
import type { PracticeCapture } from "./use-practice-capture.ts"

/**
 * Counted from the mount, not from each entry into the transcript phase, so it doesn't start over
 * after Back.
 */
export const PRACTICE_CONTINUE_DELAY_MS = 8000
export const SAMPLE_REVEAL_DELAY_MS = 7000
/** The tab must be rendered unfilled first, or its colour transition has no start value. */
const TAB_FILL_DELAY_MS = 50

export type PracticeOutcome = "finished" | "skipped"

interface Props {
  readonly call: PracticeCapture
  readonly onEnded: (outcome: PracticeOutcome) => void
  readonly onReady?: (() => void) | undefined
  readonly userName: string
  readonly userFirstName: string
}

export const PracticeCallScreen = ({ call, onEnded, onReady, userFirstName, userName }: Props) => {
  const [phase, setPhase] = useState<GuidePhase>("transcript")
  const [tab, setTab] = useState<PracticePanelTab>("transcript")
  const [isSampleRevealed, setSampleRevealed] = useState(false)
  const [isTabFilled, setTabFilled] = useState(false)
  const [isOpeningRevealed, setOpeningRevealed] = useState(false)
  const [isContinueAllowed, setContinueAllowed] = useState(false)
  const [isSkipped, setSkipped] = useState(false)

  useEffect(() => {
    const timer = setTimeout(() => setContinueAllowed(true), PRACTICE_CONTINUE_DELAY_MS)
    return () => clearTimeout(timer)
  }, [])

  // Stays false after the first reveal, so a second visit after Back starts no timers and shows
  // its buttons at once.
  const awaitsReveal = phase === "whisper" && !isSampleRevealed
  const revealSample = () => {
    setTab("whisper")
    setSampleRevealed(true)
  }
  // An effect event keeps `revealSample`, a new function on each render, out of the dependencies,
  // so a render doesn't restart the 7 seconds.
  const revealByItself = useEffectEvent(revealSample)
  useEffect(() => {
    if (!awaitsReveal) return
    const fill = setTimeout(() => setTabFilled(true), TAB_FILL_DELAY_MS)
    const reveal = setTimeout(() => revealByItself(), SAMPLE_REVEAL_DELAY_MS)
    return () => {
      clearTimeout(fill)
      clearTimeout(reveal)
      setTabFilled(false)
    }
  }, [awaitsReveal])

  const isHeard = call.transcript.length > 0
  const { firstName, fullName } = practiceNames(userName, userFirstName)
  const title = practiceCallTitle(firstName)

  // Runs about 2 seconds after the mount for the two opening lines, and again once the
  // acknowledgement is shown or the lines replay after Back, so `onReady` can be called more than
  // once.
  const onLinesRevealed = () => {
    if (phase !== "transcript") return
    setOpeningRevealed(true)
    onReady?.()
  }
  const leaveTranscript = (skipped: boolean) => {
    if (skipped) setSkipped(true)
    call.end()
    setPhase("whisper")
    setTab("transcript")
  }
  // Clears the skip, so a user who skips, returns and then presses Continue counts as finished,
  // even if nothing was heard.
  const goBack = () => {
    setSkipped(false)
    setPhase("transcript")
    setTab("transcript")
  }
  const finish = () => {
    call.end()
    onEnded(isSkipped ? "skipped" : "finished")
  }

  // Speech brings up Continue at once, interim text included. Otherwise the skip button shows from
  // about 2 seconds and Continue replaces it at 8.
  const transcriptControls =
    isHeard || isContinueAllowed ? (
      <Button data-testid="transcript-continue" onClick={() => leaveTranscript(false)}>
        Continue
        <Icon icon="ph:arrow-right" />
      </Button>
    ) : (
      isOpeningRevealed && (
        <Button
          variant="outline"
          data-testid="transcript-skip"
          className="h-auto min-h-8 whitespace-normal"
          onClick={() => leaveTranscript(true)}
        >
          Skip — I'd rather not say it out loud
        </Button>
      )
    )
  const whisperControls = isSampleRevealed && (
    <>
      {/* It takes the place of the button that leads here, so a double click there would lead straight back. */}
      <Button variant="outline" data-testid="whisper-back" onClick={onFirstClick(goBack)}>
        Back
      </Button>
      <Button data-testid="whisper-continue" onClick={finish}>
        Continue
      </Button>
    </>
  )

  return (
    <main
      aria-label="Practice call"
      className="grid min-h-dvh grid-cols-1 md:h-dvh md:grid-cols-[minmax(0,1fr)_416px] md:grid-rows-[minmax(0,1fr)] lg:grid-cols-[minmax(0,1fr)_440px]"
    >
      <MeetingWindow title={title} userName={fullName}>
        <PracticeGuide lines={guideLinesFor(phase, isHeard, isSampleRevealed)} onLinesRevealed={onLinesRevealed}>
          <div className="mt-8 flex flex-wrap gap-3 outline-hidden" {...useFocusRecovery()}>
            {phase === "transcript" ? transcriptControls : whisperControls}
          </div>
        </PracticeGuide>
      </MeetingWindow>
      <PracticeCallPanel
        callTitle={title}
        fullName={fullName}
        transcript={call.transcript}
        activeTab={tab}
        onTabChange={setTab}
        guidePhase={phase}
        whisperTabFilled={isTabFilled}
        whisperRevealed={isSampleRevealed}
        onWhisperTabClick={revealSample}
      />
    </main>
  )
}
