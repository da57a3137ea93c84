import { Children, type ReactNode } from "react"

/** Joins neighbouring texts and numbers, so that `Open {count} more` gets one element and no gaps. */
const joinTextRuns = (children: ReactNode): ReadonlyArray<ReactNode> => {
  const runs: Array<ReactNode> = []
  for (const child of Children.toArray(children)) {
    const last = runs.at(-1)
    if (typeof child !== "string" && typeof child !== "number") runs.push(child)
    else if (typeof last === "string") runs[runs.length - 1] = last + child
    else runs.push(String(child))
  }
  return runs
}

/**
 * Puts each text into an element of its own. A browser that translates the page moves bare texts, and React then fails
 * to remove them or to insert an element beside them.
 */
export const wrapTexts = (children: ReactNode, className?: string): ReactNode =>
  Children.map(joinTextRuns(children), (run) =>
    typeof run === "string" ? <span className={className}>{run}</span> : run,
  )
