import { useState } from "react"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { DisclosureToggle } from "../disclosure-toggle.tsx"
import { REPLY_WIDTH } from "../message-classes.ts"
import { sectionOnDemand } from "../section-on-demand.tsx"
import { sourceItems } from "./source-items.ts"

const SourceList = sectionOnDemand("This list", async () => (await import("./source-list.tsx")).SourceList)

/** The outside items that a reply drew on. */
export const SourcesDisclosure = ({ sourceRefs }: { readonly sourceRefs: ReadonlyArray<ConnectorSourceRef> }) => {
  const [isExpanded, setExpanded] = useState(false)
  const items = sourceItems(sourceRefs)
  if (items.length === 0) return null

  return (
    <div className={REPLY_WIDTH}>
      <DisclosureToggle isExpanded={isExpanded} onToggle={() => setExpanded(!isExpanded)}>
        Sources
        <span className="flex flex-wrap gap-1.5">
          {[...new Set(items.map(({ provider }) => provider))].map((provider) => (
            <ConnectorIcon key={provider} provider={provider} width={14} aria-label={connectorLabel(provider)} />
          ))}
        </span>
        <span className="tabular-nums">{items.length}</span>
      </DisclosureToggle>
      {isExpanded && <SourceList items={items} />}
    </div>
  )
}
