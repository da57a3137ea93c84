import { useRef, useState } from "react"
import { Tooltip, TooltipContent, TooltipTrigger } from "#design-system/menus/tooltip.tsx"

/** Two lines, with the whole text in a tooltip while more is cut off. It measures when the tooltip is about to open. */
export const ClampedText = ({ text }: { readonly text: string }) => {
  const element = useRef<HTMLParagraphElement>(null)
  const [isOpen, setOpen] = useState(false)
  const isClamped = () => element.current !== null && element.current.scrollHeight > element.current.clientHeight
  return (
    <Tooltip open={isOpen} onOpenChange={(opens) => setOpen(opens && isClamped())}>
      <TooltipTrigger asChild>
        <p ref={element} className="line-clamp-2 type-helper text-pretty wrap-anywhere text-muted-foreground">
          {text}
        </p>
      </TooltipTrigger>
      <TooltipContent side="top" align="start" className="max-w-[260px] wrap-anywhere">
        {text}
      </TooltipContent>
    </Tooltip>
  )
}
