import { type ComponentType, createElement, type ReactNode, useLayoutEffect } from "react"
import { useSettingsSectionHost } from "./section-host.ts"
import type { ConnectorDetail } from "./settings-modal-state.ts"

export interface ConnectorDetailProps extends ConnectorDetail {
  readonly onBack: () => void
}

export interface ConnectorDetailPanes {
  readonly detailContentByProvider?: ReadonlyMap<string, ComponentType<ConnectorDetailProps>> | undefined
  readonly defaultDetailContent: ComponentType<ConnectorDetailProps>
}

interface Props extends ConnectorDetailPanes {
  readonly detail: ConnectorDetail | null
  readonly onBack: () => void
  readonly directory: ReactNode
}

/** Mounted anew for each view, which therefore begins at its top. */
const FromTheTop = ({ children }: { readonly children: ReactNode }) => {
  const { scrollToTop } = useSettingsSectionHost()
  useLayoutEffect(() => scrollToTop(), [scrollToTop])
  return children
}

export const ConnectorsDirectoryWithDetail = ({
  detail,
  onBack,
  directory,
  detailContentByProvider,
  defaultDetailContent,
}: Props) => (
  <FromTheTop key={detail?.provider}>
    {detail
      ? createElement(detailContentByProvider?.get(detail.provider) ?? defaultDetailContent, { ...detail, onBack })
      : directory}
  </FromTheTop>
)
