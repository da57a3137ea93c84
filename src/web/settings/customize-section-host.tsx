import { type ReactNode, useMemo, useRef } from "react"
import { PageColumn } from "#web/base/layout/page-column.tsx"
import { type SettingsSectionHost, SettingsSectionHostContext, unhostedOpenConnectorDetail } from "./section-host.ts"

/** The scrolling frame of the customize and skill pages, which show settings panes outside the dialog. */
export const CustomizeSectionHost = ({ children }: { readonly children: ReactNode }) => {
  const scrollArea = useRef<HTMLDivElement>(null)
  const host = useMemo<SettingsSectionHost>(
    () => ({
      scrollToTop: () => scrollArea.current?.scrollTo({ top: 0 }),
      openConnectorDetail: unhostedOpenConnectorDetail,
    }),
    [],
  )
  return (
    <div ref={scrollArea} data-page-scroller className="relative h-full min-h-0 overflow-y-auto">
      <PageColumn>
        <SettingsSectionHostContext value={host}>{children}</SettingsSectionHostContext>
      </PageColumn>
    </div>
  )
}
