import type { ComponentType, ReactNode } from "react"
import { canFetchCode, componentOnDemand } from "#web/base/code-on-demand.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"

/** A part that few messages have. If it fails it says so in its place, and the conversation stays. */
export const sectionOnDemand = <Props extends object>(
  sectionName: string,
  load: () => Promise<ComponentType<Props>>,
  fallback?: ReactNode,
) => {
  const Section = componentOnDemand(load, fallback)
  function SectionOnDemand(props: Props) {
    return (
      <SectionErrorBoundary sectionName={sectionName}>
        <Section {...props} />
      </SectionErrorBoundary>
    )
  }
  return Object.assign(SectionOnDemand, { preload: Section.preload })
}

export const MessageCardsOnDemand = sectionOnDemand(
  "This card",
  async () => (await import("../cards/message-cards.tsx")).MessageCards,
)

/** Fetches the cards' code while the messages load, so that a thread is usually drawn with its cards and needn't move. */
export const preloadMessageCards = (): void => {
  // A card that is shown asks again, and reports its own failure.
  if (canFetchCode()) MessageCardsOnDemand.preload().catch(() => {})
}
