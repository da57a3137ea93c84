import { useAtom } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { useCallback } from "react"
import { IpcChannel } from "#contract/bridge/ipc-channel.ts"
import { parseHttpUrl } from "#contract/common/url.ts"
import type { LinkAction } from "#web/api/actions/action-records.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { isSameOriginPath } from "#web/base/same-origin-path.ts"
import { tellDesktop, useDesktopBridge } from "#web/desktop/bridge/bridge-hooks.ts"
import { addOrvoModalOpenAtom } from "#web/meetings/bots/add-orvo-modal-state.ts"

/** Follows the links of an assistant's message. Their targets are untrusted: whatever isn't understood does nothing. */
export const useLinkActions = () => {
  const [showAddOrvoModal, setShowAddOrvoModal] = useAtom(addOrvoModalOpenAtom)
  const navigate = useNavigate()
  const bridge = useDesktopBridge()

  const handleLink = useCallback(
    ({ targetKind, targetValue }: Pick<LinkAction, "targetKind" | "targetValue">): void => {
      if (targetKind === "modal" && targetValue === "add_orvo_to_call") setShowAddOrvoModal(true)
      if (targetKind === "route" && isSameOriginPath(targetValue)) logRejection(navigate({ href: targetValue }))
      if (targetKind === "url" && parseHttpUrl(targetValue)) {
        if (bridge.isAvailable) tellDesktop(bridge, IpcChannel.ExternalLinkOpen, { url: targetValue })
        else window.open(targetValue, "_blank", "noopener,noreferrer")
      }
    },
    [bridge, navigate, setShowAddOrvoModal],
  )
  return { showAddOrvoModal, setShowAddOrvoModal, handleLink }
}
