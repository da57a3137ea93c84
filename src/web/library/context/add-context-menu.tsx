import { type ChangeEvent, type SyntheticEvent, useRef } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from "#design-system/menus/dropdown-menu.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { ConnectorDocument, ConnectorRef } from "#web/api/context/connector-document.ts"
import { useIsMobileLayout } from "#web/base/layout/use-is-mobile-layout.ts"
import { ConnectorDocumentPicker } from "./connector-document-picker.tsx"
import { ConnectorLogo } from "./connector-logo.tsx"
import type { PickerScope } from "./use-connector-documents.ts"

/** On a phone there is no space beside the menu, so the picker covers it below the connector's row. */
const OVER_MENU = { sideOffset: -202, alignOffset: 32 }

/** A menu may hold only menu items, so the submenu with its search field is announced as a dialog. */
const AS_DIALOG = { role: "dialog", "aria-orientation": undefined }

/** Moving the pointer over an open submenu's row would otherwise take the focus from its search field. */
const keepFocusInPicker = (event: SyntheticEvent<HTMLElement>) => {
  const field = document.getElementById(event.currentTarget.getAttribute("aria-controls") ?? "")?.querySelector("input")
  if (!field || event.currentTarget.dataset["state"] !== "open") return
  event.preventDefault()
  field.focus({ preventScroll: true })
}

interface AddContextMenuProps {
  readonly connectors: ReadonlyArray<ConnectorRef>
  readonly scope: PickerScope
  readonly isUploading: boolean
  readonly onMenuOpen: () => void
  readonly onUploadFiles: (files: ReadonlyArray<File>) => void
  readonly onAddConnectorDocument: (document: ConnectorDocument) => void
}

export const AddContextMenu = (props: AddContextMenuProps) => {
  const { connectors, isUploading, onAddConnectorDocument, onMenuOpen, onUploadFiles, scope } = props
  const chooserRef = useRef<HTMLInputElement>(null)
  const isMobile = useIsMobileLayout()

  const onFilesChosen = ({ target }: ChangeEvent<HTMLInputElement>) => {
    const files = [...(target.files ?? [])]
    target.value = "" // Or choosing the same file again would be no change.
    if (files.length > 0) onUploadFiles(files)
  }

  return (
    <>
      <DropdownMenu modal={false} onOpenChange={(open) => open && onMenuOpen()}>
        <DropdownMenuTrigger asChild aria-label="Add context" aria-busy={isUploading}>
          <Button variant="ghost" size="icon-sm" className="text-muted-foreground">
            {isUploading ? <Spinner size="sm" /> : <Icon icon="ph:plus" />}
          </Button>
        </DropdownMenuTrigger>
        <DropdownMenuContent align="end" className="w-52">
          {connectors.map((connector) => (
            <DropdownMenuSub key={connector.provider}>
              <DropdownMenuSubTrigger
                aria-haspopup="dialog"
                onPointerMove={keepFocusInPicker}
                onClick={keepFocusInPicker}
              >
                <ConnectorLogo provider={connector.provider} />
                {connector.displayName}
              </DropdownMenuSubTrigger>
              <DropdownMenuSubContent className="w-80" {...AS_DIALOG} {...(isMobile && OVER_MENU)}>
                <ConnectorDocumentPicker {...connector} scope={scope} onSelect={onAddConnectorDocument} />
              </DropdownMenuSubContent>
            </DropdownMenuSub>
          ))}
          {connectors.length > 0 && <DropdownMenuSeparator />}
          <DropdownMenuItem onSelect={() => chooserRef.current?.click()}>
            <Icon icon="ph:upload-simple" />
            Upload from device
          </DropdownMenuItem>
        </DropdownMenuContent>
      </DropdownMenu>
      <input ref={chooserRef} type="file" multiple hidden onChange={onFilesChosen} />
    </>
  )
}
