/*
 * Shows an automation's settings in a panel, followed by what its runs have used. The trigger and
 * the target come already worded in the summary's description, so nothing here derives them from
 * the raw settings.
 */
import { Link as RouterLink } from "@tanstack/react-router"
import { String as Strings } from "effect"
import { Link } from "#design-system/controls/link.tsx"
import type { AutomationSummary } from "#web/api/automations/automation.ts"
import { AutomationConnectors } from "./automation-connectors.tsx"
import { ConnectorsAndSkillsUsed } from "./connectors-and-skills-used.tsx"
import { DetailSection, NoneYet } from "./detail-section.tsx"

export const AutomationDetails = ({ summary }: { readonly summary: AutomationSummary }) => {
  // These connectors are the ones set on the automation. Those its runs have used are read
  // separately by id, so the two lists can differ.
  const { connectors, id, instructions } = summary.automation
  // A targetThread makes the target a link with the thread's title. Without one the words stand
  // alone with a capital first letter, so "a new thread" would read "A new thread".
  const { targetInWords, targetThread, triggerInWords } = summary.description
  return (
    <div className="flex flex-col gap-6 rounded border border-border-subtle bg-panel p-5">
      <DetailSection title="Instructions">
        <p dir="auto" className="whitespace-pre-wrap">
          {instructions}
        </p>
      </DetailSection>
      <DetailSection title="When it runs">
        <p>{triggerInWords}</p>
      </DetailSection>
      <DetailSection title="Where it posts">
        {targetThread ? (
          <Link asChild>
            <RouterLink to="/threads/$threadId" params={{ threadId: targetThread.id }}>
              {targetThread.title}
            </RouterLink>
          </Link>
        ) : (
          <p>{Strings.capitalize(targetInWords)}</p>
        )}
      </DetailSection>
      <DetailSection title="Connectors">
        {connectors.length === 0 ? <NoneYet /> : <AutomationConnectors ids={connectors} />}
      </DetailSection>
      <ConnectorsAndSkillsUsed automationId={id} />
    </div>
  )
}
