import { type RefObject, useLayoutEffect, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { TabList, type TabListProps } from "#design-system/layout/tabs.tsx"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"
import type { CallPanelTab } from "#web/meetings/bots/call-panel-state.ts"
import { SIDE_PANEL_NARROW_WIDTH } from "./side-panel-rules.ts"

const useIsNarrow = (ref: RefObject<HTMLElement | null>): boolean => {
  const [isNarrow, setNarrow] = useState(false)
  useLayoutEffect(() => {
    const element = ref.current
    if (!element) return
    const measure = () => setNarrow(element.clientWidth < SIDE_PANEL_NARROW_WIDTH)
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [ref])
  return isNarrow
}

interface CopyProps {
  readonly isCopied: boolean
  readonly copy: () => void
}

const CopyButton = ({ copy, isCopied, isNarrow }: CopyProps & { readonly isNarrow: boolean }) => {
  const label = isCopied ? "Copied" : "Copy transcript"
  return (
    <Tooltip>
      <TooltipTrigger asChild>
        <Button
          variant="ghost"
          size="sm"
          aria-label={label}
          className="shrink-0 px-2 text-muted-foreground"
          onClick={() => copy()}
        >
          <Icon icon={isCopied ? "ph:check" : "ph:copy"} />
          {!isNarrow && label}
        </Button>
      </TooltipTrigger>
      {isNarrow && <TooltipContent>{label}</TooltipContent>}
    </Tooltip>
  )
}

interface Props extends Pick<TabListProps<CallPanelTab>, "idBase" | "items" | "onValueChange" | "value"> {
  /** Null while there is nothing to copy. */
  readonly transcriptCopy: CopyProps | null
}

export const SidePanelTabBar = ({ transcriptCopy, ...tabs }: Props) => {
  const ref = useRef<HTMLDivElement>(null)
  const isNarrow = useIsNarrow(ref)
  return (
    <div ref={ref} className="@container flex shrink-0 items-center justify-between border-b border-border px-3">
      {/* Three long labels and the copy button have to fit on a phone. */}
      <TabList
        label="Meeting panels"
        className="min-w-0 border-b-0 @max-md:ml-1 @max-md:gap-0 @max-md:*:px-2 @max-sm:*:text-[0.75rem]"
        {...tabs}
      />
      {transcriptCopy && <CopyButton {...transcriptCopy} isNarrow={isNarrow} />}
    </div>
  )
}
