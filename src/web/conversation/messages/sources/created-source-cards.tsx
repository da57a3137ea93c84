import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { ConnectorSourceRef } from "#web/api/threads/message.ts"
import { ConnectorIcon } from "#web/connectors/vocabulary/connector-icon.tsx"
import { connectorLabel } from "#web/connectors/vocabulary/connector-label.ts"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { CARD_HEADER, CARD_SURFACE } from "#web/library/cards/card-classes.ts"
import { REPLY_WIDTH } from "../message-classes.ts"
import { sourceKey } from "./source-items.ts"
import { permalinkOf } from "./source-permalink.ts"

/** The link is named by the title alone, and reaches over the whole card. */
const LINK_OVER_CARD =
  "block outline-hidden after:absolute after:-inset-px after:rounded focus-visible:after:ring-2 focus-visible:after:ring-ring"

const CreatedSourceCard = ({ item }: { readonly item: ConnectorSourceRef }) => {
  const { changeKind, provider, title } = item
  const permalink = permalinkOf(item)
  const line = <TruncatedText text={title} className="relative z-1 type-button leading-5" />
  return (
    <div
      className={cn(
        "relative isolate",
        CARD_HEADER,
        CARD_SURFACE,
        permalink ? "hover:border-border-strong" : "text-muted-foreground",
      )}
    >
      <IconTile>
        <ConnectorIcon provider={provider} className={cn(!permalink && "opacity-45")} />
      </IconTile>
      <div className="min-w-0 flex-1">
        {permalink ? (
          <a href={permalink} target="_blank" rel="noopener noreferrer" className={LINK_OVER_CARD}>
            {line}
          </a>
        ) : (
          line
        )}
        <p className="truncate type-helper text-muted-foreground">
          {changeKind === "edited" && "Edited · "}
          {permalink ? connectorLabel(provider) : "Permalink unavailable"}
        </p>
      </div>
      {permalink && <Icon icon="ph:arrow-up-right" className="text-muted-foreground" />}
    </div>
  )
}

/** What a reply has created or edited in outside apps. */
export const CreatedSourceCards = ({ items }: { readonly items: ReadonlyArray<ConnectorSourceRef> }) => (
  <div className={cn("flex flex-col gap-3", REPLY_WIDTH)}>
    {items.map((item) => (
      <CreatedSourceCard key={sourceKey(item)} item={item} />
    ))}
  </div>
)
