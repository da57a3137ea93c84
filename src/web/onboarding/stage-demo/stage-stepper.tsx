/*
 * Shows one numbered round tab for each stage, and a button that plays or pauses. It keeps no
 * state: what the user does goes out through the callbacks, and the new position comes back in as
 * props. The tabs share their id base with the stage panels, so that tab and panel belong
 * together.
 */
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { TabList } from "#design-system/layout/tabs.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { STAGE_TABS } from "./stage-frame.tsx"
import { WORKFLOW_STAGES } from "./workflow-stages.ts"

interface Props {
  /**
   * Has to be an index within WORKFLOW_STAGES, counted from 0, since the lookup of its id isn't
   * checked.
   */
  readonly active: number
  readonly paused: boolean
  /**
   * Gets the index counted from 0, so the tab read out as Stage 2 of 3 gives 1.
   */
  readonly onJumpTo: (index: number) => void
  readonly onTogglePause: () => void
}

export const StageStepper = ({ active, onJumpTo, onTogglePause, paused }: Props) => (
  <div className="flex items-center gap-3">
    <TabList
      label="Workflow stages"
      idBase={STAGE_TABS}
      className="gap-2 border-0"
      value={WORKFLOW_STAGES[active]!.id}
      onValueChange={(id) => onJumpTo(WORKFLOW_STAGES.findIndex((stage) => stage.id === id))}
      items={WORKFLOW_STAGES.map(({ id }, index) => ({
        value: id,
        label: (
          <>
            <span aria-hidden>{index + 1}</span>
            <span className="sr-only">
              Stage {index + 1} of {WORKFLOW_STAGES.length}
            </span>
          </>
        ),
        className: cn(
          "m-0 size-8 rounded-full border p-0",
          index === active ? "border-control-border bg-selected" : "border-border",
        ),
      }))}
    />
    <span aria-hidden className="h-5 w-px bg-border" />
    <Button variant="outline" size="icon" aria-label={paused ? "Play" : "Pause"} onClick={onTogglePause}>
      <Icon icon={paused ? "ph:play" : "ph:pause"} />
    </Button>
  </div>
)
