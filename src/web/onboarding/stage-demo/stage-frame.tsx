import type { ReactNode } from "react"
import { TabPanel } from "#design-system/layout/tabs.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { WorkflowStage } from "./workflow-stages.ts"

/** Shared by the stepper's tabs and the stages. */
export const STAGE_TABS = "workflow-stages"

/** What has been scrolled past fades out at the top edge. */
export const FADING_SCROLLER = "overflow-y-auto [mask-image:linear-gradient(transparent,black_1rem)]"

interface StageFrameProps {
  readonly active: boolean
  readonly reduced: boolean
  readonly stageId: WorkflowStage["id"]
  readonly children: ReactNode
}

/** The stages lie on top of one another, so that they can fade into each other. */
export const StageFrame = ({ active, children, reduced, stageId }: StageFrameProps) => (
  <TabPanel
    idBase={STAGE_TABS}
    value={stageId}
    focusable={false}
    inert={!active}
    aria-hidden={!active}
    className={cn(
      "col-start-1 row-start-1 flex min-h-0 min-w-0 flex-col",
      !reduced && "transition-opacity duration-400 ease-out",
      !active && "opacity-0",
    )}
  >
    {children}
  </TabPanel>
)

interface StageDescriptionProps extends Pick<WorkflowStage, "caption" | "title"> {
  readonly active: boolean
  readonly reduced: boolean
}

export const StageDescription = ({ active, caption, reduced, title }: StageDescriptionProps) => (
  <div
    inert={!active}
    aria-hidden={!active}
    className={cn(
      "col-start-1 row-start-1",
      !reduced && "transition-[opacity,translate] duration-350 ease-out",
      !active && "translate-x-3 opacity-0",
    )}
  >
    <h2 className="type-section text-balance">{title}</h2>
    <p className="mt-2 type-helper text-pretty text-muted-foreground">{caption}</p>
  </div>
)
