import { useCallback, useState } from "react"
import { CONNECTORS_SECTION } from "./section-ids.ts"
import type { ConnectorDetail, ConnectorDetailRequest, OpenConnectorDetail } from "./settings-modal-state.ts"

interface Selection {
  readonly sectionId: string
  readonly detail: ConnectorDetail | null
}

/** The section that the dialog shows: the requested one until the user selects another or a new one is requested. */
export const useSectionSelection = (
  open: boolean,
  requestedId: string,
  request: ConnectorDetailRequest | undefined,
) => {
  const [selection, setSelection] = useState<Selection>({ sectionId: requestedId, detail: null })
  const select = useCallback((sectionId: string) => setSelection({ sectionId, detail: null }), [])
  const openConnectorDetail = useCallback<OpenConnectorDetail>(
    (provider, { approvalDenied = false } = {}) =>
      setSelection({ sectionId: CONNECTORS_SECTION, detail: { provider, approvalDenied } }),
    [],
  )

  // A closing dialog keeps its view while it fades; the next opening starts over.
  const asked = open ? requestedId : null
  const [appliedSection, setAppliedSection] = useState(asked)
  if (asked !== appliedSection) {
    setAppliedSection(asked)
    if (asked !== null) select(asked)
  }

  const [seenRequestId, setSeenRequestId] = useState<number>()
  if (request && request.requestId !== seenRequestId) {
    setSeenRequestId(request.requestId)
    if (open) openConnectorDetail(request.provider, request)
  }

  return { ...selection, select, openConnectorDetail }
}
