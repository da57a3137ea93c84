/*
 * Connects the queue of links awaiting confirmation to the dialog that asks about them, one at a
 * time.
 */
import { componentOnDemand } from "#web/base/code-on-demand.tsx"
import { type BridgeOverride, useDesktopBridge } from "../bridge/bridge-hooks.ts"
import { useExternalLinkConfirm } from "./use-external-link-confirm.ts"

// The dialog brings the list of public suffixes, which is large.
const ExternalLinkConfirmDialog = componentOnDemand(
  async () => (await import("./external-link-confirm-dialog.tsx")).ExternalLinkConfirmDialog,
)

export const ExternalLinkConfirmHost = ({ bridge }: BridgeOverride) => {
  const { open, url, openLink, cancel } = useExternalLinkConfirm(useDesktopBridge(bridge))
  // While no question is open the dialog isn't rendered at all, so its large code isn't needed
  // before the first one.
  if (!open) return null
  return <ExternalLinkConfirmDialog open={open} url={url} onOpenLink={openLink} onCancel={cancel} />
}
