/*
 * Runs the demonstration: one playback value holds the stage, the pause and the activation count,
 * and the timer, the tabs and the play button change it through the functions of demo-playback.
 * All three stages stay mounted on top of one another and fade in or out by the active index. The
 * descriptions beside them do the same, and each change of stage is reported to the parent.
 */
import { type ReactNode, useEffect, useEffectEvent, useState } from "react"
import { usePrefersReducedMotion } from "#design-system/hooks/use-prefers-reduced-motion.ts"
import { StepHeading } from "../step-heading.tsx"
import { CallStage } from "./call-stage.tsx"
import { DEMO_START, endStage, jumpTo, togglePause } from "./demo-playback.ts"
import { StageDescription, StageFrame } from "./stage-frame.tsx"
import { StageStepper } from "./stage-stepper.tsx"
import { SuggestionsStage } from "./suggestions-stage.tsx"
import { WORKFLOW_STAGES, type WorkflowStage } from "./workflow-stages.ts"
import { WrapUpStage } from "./wrap-up-stage.tsx"

interface Props {
  /**
   * False forces motion on even if the user's setting asks for less; only undefined falls back to
   * that setting.
   */
  readonly reducedMotionOverride?: boolean | undefined
  readonly onStageChange?: ((index: number) => void) | undefined
}

/** A demonstration in three stages that plays by itself, unless the user prefers less motion. */
export const WorkflowStagesStep = ({ onStageChange, reducedMotionOverride }: Props) => {
  const prefersReducedMotion = usePrefersReducedMotion()
  const reduced = reducedMotionOverride ?? prefersReducedMotion
  const [playback, setPlayback] = useState(DEMO_START)
  const { activation, active, paused } = playback

  // Calls the latest onStageChange without making it a dependency, so a new callback from the
  // parent doesn't report the same stage again.
  const reportStage = useEffectEvent((index: number) => onStageChange?.(index))
  useEffect(() => reportStage(active), [active])

  useEffect(() => {
    if (reduced || paused) return
    // Passing endStage itself lets it work on the playback held when the timer fires. A pause
    // clears the timer, and playing sets it to the full duration again.
    const timer = setTimeout(() => setPlayback(endStage), WORKFLOW_STAGES[active]!.durationMs)
    return () => clearTimeout(timer)
  }, [active, paused, reduced])

  // A changed key mounts these stages anew. They also run while faded out, so without it the
  // cards, done by 5800 ms, would all be there when the second stage begins at 7000. The motion
  // setting is part of it because the suggestions read it only for their initial state.
  const run = `${activation} ${reduced}`
  const stages: Readonly<Record<WorkflowStage["id"], ReactNode>> = {
    call: <CallStage />,
    whisper: <SuggestionsStage key={run} reduced={reduced} paused={paused} />,
    recap: <WrapUpStage key={run} reduced={reduced} />,
  }

  return (
    // Beside the text, the stage is as high as the wizard's window lets it be without scrolling.
    <div className="m-auto w-full max-w-[1040px] lg:max-w-[clamp(760px,(100dvh-17rem)*16/11+340px,1040px)]">
      <StepHeading title="Here’s what it looks like to work together.">
        Orvo supports you in all the moments that matter.
      </StepHeading>
      <div className="mt-6 grid items-center gap-6 lg:grid-cols-[minmax(0,1fr)_300px] lg:gap-10">
        <div className="grid aspect-square grid-cols-[minmax(0,1fr)] grid-rows-[minmax(0,1fr)] overflow-hidden rounded border border-border md:aspect-16/11">
          {WORKFLOW_STAGES.map(({ id }, index) => (
            <StageFrame key={id} stageId={id} active={index === active} reduced={reduced}>
              {stages[id]}
            </StageFrame>
          ))}
        </div>
        <div className="flex flex-col-reverse gap-6 lg:flex-col">
          <div className="grid">
            {WORKFLOW_STAGES.map(({ caption, id, title }, index) => (
              <StageDescription key={id} active={index === active} reduced={reduced} title={title} caption={caption} />
            ))}
          </div>
          <StageStepper
            active={active}
            paused={paused}
            onJumpTo={(index) => setPlayback((held) => jumpTo(held, index))}
            onTogglePause={() => setPlayback(togglePause)}
          />
        </div>
      </div>
    </div>
  )
}
