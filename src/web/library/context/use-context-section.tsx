import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"
import type { ConnectorDocument } from "#web/api/context/connector-document.ts"
import type { ContextItem } from "#web/api/context/context-item.ts"
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { AddContextMenu } from "./add-context-menu.tsx"
import { type PickerScope, useDocumentConnectors } from "./use-connector-documents.ts"
import { useContextFailureToast } from "./use-context-failure-toast.ts"
import { useContextItemOpen } from "./use-context-item-open.ts"
import { type AddContext, useUploadToContext } from "./use-upload-to-context.ts"

const ContextItemPreview = componentOnDemand(
  async () => (await import("./context-item-preview.tsx")).ContextItemPreview,
  <CenteredSpinner />,
)

interface ContextSectionOptions {
  /** The thread or the workspace that documents are added to. */
  readonly scopeId: string | null
  readonly items: ReadonlyArray<ContextItem>
  readonly refetch: () => void
  readonly scope: PickerScope
  readonly addContext: AddContext
  readonly addConnectorContext: (scopeId: string, document: ConnectorDocument) => Promise<unknown>
}

/** What a thread's and a workspace's context section share: adding and opening documents. */
export const useContextSection = (options: ContextSectionOptions) => {
  const { addConnectorContext, addContext, items, refetch, scope, scopeId } = options
  const { report, settle } = useContextFailureToast(refetch)
  const { connectors, refresh } = useDocumentConnectors(scopeId !== null)
  const { isUploading, uploadFiles } = useUploadToContext(scopeId, addContext, refetch)
  const { close, closedItemId, handleOpen, openItem } = useContextItemOpen(items, report)

  const addDocument = (document: ConnectorDocument) => {
    if (scopeId !== null) settle(addConnectorContext(scopeId, document), `Couldn't add "${document.title}" to context`)
  }

  return {
    settle,
    handleOpen,
    closedItemId,
    addSlot: (
      <AddContextMenu
        connectors={connectors}
        scope={scope}
        isUploading={isUploading}
        onMenuOpen={refresh}
        onUploadFiles={uploadFiles}
        onAddConnectorDocument={addDocument}
      />
    ),
    detail: openItem && <ContextItemPreview key={openItem.id} item={openItem} onClose={close} />,
  }
}
