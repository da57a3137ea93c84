import { useCallback, useState } from "react"
import type { ConnectorDetail, OpenConnectorDetail } from "./settings-modal-state.ts"

/** Which connector a host shows in place of the directory. */
export const useConnectorDetail = () => {
  const [detail, setDetail] = useState<ConnectorDetail | null>(null)
  const open = useCallback<OpenConnectorDetail>(
    (provider, { approvalDenied = false } = {}) => setDetail({ provider, approvalDenied }),
    [],
  )
  const back = useCallback(() => setDetail(null), [])
  return { detail, open, back }
}
