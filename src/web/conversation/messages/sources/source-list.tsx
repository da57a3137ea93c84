import { Link } from "#design-system/controls/link.tsx"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { DISCLOSED_LIST } from "../disclosure-toggle.tsx"
import { sourceKey } from "./source-items.ts"
import { permalinkOf } from "./source-permalink.ts"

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

export const SourceList = ({ items }: { readonly items: ReadonlyArray<ConnectorSourceRef> }) => (
  <ul className={DISCLOSED_LIST}>
    {items.map((item) => (
      <SourceRow key={sourceKey(item)} item={item} />
    ))}
  </ul>
)
