import { useState } from "react"
import { Link } from "#design-system/controls/link.tsx"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { DISCLOSED_LIST, DisclosureToggle } from "../disclosure-toggle.tsx"
import { REPLY_WIDTH } from "../message-classes.ts"
import { permalinkOf, sourceItems, sourceKey } from "./source-items.ts"

const SourceRow = ({ item }: { readonly item: ConnectorSourceRef }) => {
  const permalink = permalinkOf(item)
  return (
    <li className="flex gap-2 py-1">
      <ConnectorIcon provider={item.provider} width={14} className="mt-0.75" />
      <p className="min-w-0 wrap-anywhere">
        {connectorLabel(item.provider)} ·{" "}
        {permalink ? (
          <Link href={permalink} external>
            {item.title}
          </Link>
        ) : (
          <span className="text-foreground">{item.title}</span>
        )}
      </p>
    </li>
  )
}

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
      {isExpanded && (
        <ul className={DISCLOSED_LIST}>
          {items.map((item) => (
            <SourceRow key={sourceKey(item)} item={item} />
          ))}
        </ul>
      )}
    </div>
  )
}
