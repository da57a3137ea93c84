import { useEffect, useRef } from "react"
import { TruncatedText } from "#design-system/content/truncated-text.tsx"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { DeleteMenuItem } from "#design-system/menus/delete-menu-item.tsx"
import { DropdownMenuItem, runAfterMenuCloses } from "#design-system/menus/dropdown-menu.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import type { ContextItem } from "#web/api/context/context-item.ts"
import { ActionsMenu } from "../artifacts/actions-menu.tsx"
import { ActionRow } from "../lists/action-row.tsx"
import { ConnectorLogo } from "./connector-logo.tsx"

const FILE_TYPE_ICONS: Partial<Record<ContextItem["fileType"], string>> = {
  "application/pdf": "ph:file-pdf",
  "application/msword": "ph:file-doc",
  "application/vnd.openxmlformats-officedocument.wordprocessingml.document": "ph:file-doc",
  "text/markdown": "ph:file-md",
  "text/vtt": "ph:subtitles",
}

const OriginIcon = ({ item: { fileType, origin } }: { readonly item: ContextItem }) =>
  origin.kind === "connector" ? (
    <ConnectorLogo provider={origin.provider} aria-label={`From ${connectorProviderLabel(origin.provider)}`} />
  ) : (
    <Icon icon={FILE_TYPE_ICONS[fileType] ?? "ph:file-text"} aria-label="Uploaded" className="text-muted-foreground" />
  )

interface ItemActions {
  readonly onMove: () => void
  readonly onRemove: () => void
}

export const ContextItemActionsMenu = ({ onMove, onRemove }: ItemActions) => (
  <ActionsMenu label="Context item actions" place="row">
    <DropdownMenuItem onSelect={runAfterMenuCloses(onMove)}>
      <Icon icon="ph:folder" />
      Add to workspace
    </DropdownMenuItem>
    <DeleteMenuItem onSelect={onRemove}>Remove</DeleteMenuItem>
  </ActionsMenu>
)

export const RemoveContextItemButton = ({
  filename,
  onRemove,
}: Pick<ContextItem, "filename"> & Pick<ItemActions, "onRemove">) => (
  <Button
    variant="ghost"
    size="icon-sm"
    className="text-muted-foreground"
    aria-label={`Remove ${filename}`}
    onClick={() => onRemove()}
  >
    <Icon icon="ph:x" width={14} />
  </Button>
)

interface ContextItemRowProps extends ItemActions {
  readonly item: ContextItem
  readonly canMove: boolean
  /** Its preview has just closed, which left nothing focused. */
  readonly takesFocus: boolean
  readonly onOpen: () => void
}

export const ContextItemRow = ({ item, canMove, takesFocus, onOpen, onMove, onRemove }: ContextItemRowProps) => {
  const { filename, inherited } = item
  const rowRef = useRef<HTMLLIElement>(null)
  useEffect(() => {
    if (takesFocus && document.activeElement === document.body) rowRef.current?.querySelector("button")?.focus()
  }, [takesFocus])

  const action = canMove ? (
    <ContextItemActionsMenu onMove={onMove} onRemove={onRemove} />
  ) : (
    <RemoveContextItemButton filename={filename} onRemove={onRemove} />
  )
  return (
    <li ref={rowRef}>
      <ActionRow
        label={`Open ${filename}`}
        onOpen={onOpen}
        leading={<OriginIcon item={item} />}
        trailing={inherited && <Badge variant="secondary">Workspace</Badge>}
        menu={!inherited && action}
      >
        <TruncatedText text={filename} className="type-nav leading-5" />
      </ActionRow>
    </li>
  )
}
