import type { ComponentType } from "react"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"

/** A part that few messages have. If it fails it says so in its place, and the conversation stays. */
export const sectionOnDemand = <Props extends object>(
  sectionName: string,
  load: () => Promise<ComponentType<Props>>,
) => {
  const Section = componentOnDemand(load)
  return function SectionOnDemand(props: Props) {
    return (
      <SectionErrorBoundary sectionName={sectionName}>
        <Section {...props} />
      </SectionErrorBoundary>
    )
  }
}

export const MessageCardsOnDemand = sectionOnDemand(
  "This card",
  async () => (await import("../cards/message-cards.tsx")).MessageCards,
)
