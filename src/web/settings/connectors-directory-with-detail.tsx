import { type ComponentType, createElement, type ReactNode, useLayoutEffect } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { SectionErrorBoundary } from "#web/base/section-error-boundary.tsx"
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

const ConnectorDetailSlot = (props: { provider: string; onBack: () => void; children: ReactNode }) => (
  <div data-testid="connector-detail-slot">
    <Button
      variant="ghost"
      size="sm"
      aria-label="Back to connectors"
      className="-mt-1.5 mb-4 -ml-2 gap-1.5 px-2 text-muted-foreground"
      onClick={props.onBack}
    >
      <Icon icon="ph:arrow-left" />
      Back
    </Button>
    <SectionErrorBoundary sectionName={props.provider}>{props.children}</SectionErrorBoundary>
  </div>
)

export const ConnectorsDirectoryWithDetail = ({
  detail,
  onBack,
  directory,
  detailContentByProvider,
  defaultDetailContent,
}: Props) => (
  <FromTheTop key={detail?.provider}>
    {detail ? (
      <ConnectorDetailSlot provider={detail.provider} onBack={onBack}>
        {createElement(detailContentByProvider?.get(detail.provider) ?? defaultDetailContent, { ...detail, onBack })}
      </ConnectorDetailSlot>
    ) : (
      directory
    )}
  </FromTheTop>
)
