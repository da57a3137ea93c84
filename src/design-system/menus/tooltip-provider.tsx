import { createContext, type ReactNode, useMemo } from "react"

const DEFAULT_DELAY_MS = 300
const SKIP_DELAY_MS = 300

/** The state that the tooltips under one provider share. */
const makeTooltipGroup = (delay: number) => {
  const open = new Set<string>()
  let lastClosedAt = -Infinity
  let transitTo: string | null = null

  const endTransit = (id: string): void => {
    if (transitTo === id) transitTo = null
  }

  return {
    delay,
    /** Counts a tooltip as open until the returned function is called. */
    trackOpen: (id: string) => {
      open.add(id)
      return (): void => {
        open.delete(id)
        endTransit(id)
        lastClosedAt = performance.now()
      }
    },
    /** A tooltip opens without delay while another is open, or shortly after it has closed. */
    skipsDelay: (): boolean => open.size > 0 || performance.now() - lastClosedAt < SKIP_DELAY_MS,
    /** While the pointer moves from a trigger to its tooltip, the triggers that it crosses don't open theirs. */
    isInTransit: (): boolean => transitTo !== null,
    startTransit: (id: string): void => {
      transitTo = id
    },
    endTransit,
  }
}

export const TooltipGroupContext = createContext(makeTooltipGroup(DEFAULT_DELAY_MS))

interface Props {
  readonly delayDuration?: number | undefined
  readonly children?: ReactNode
}

/** In a file of its own, so that the pages before sign-in don't load the tooltip with it. */
export const TooltipProvider = ({ delayDuration = DEFAULT_DELAY_MS, children }: Props) => {
  const group = useMemo(() => makeTooltipGroup(delayDuration), [delayDuration])
  return <TooltipGroupContext value={group}>{children}</TooltipGroupContext>
}
