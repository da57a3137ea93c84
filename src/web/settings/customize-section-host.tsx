import { type ReactNode, useMemo, useRef } from "react"
import { cn } from "#design-system/styles/cn.ts"
import { isDesktopApp } from "#web/base/client-identity.ts"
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
    <div ref={scrollArea} className="relative h-full min-h-0 overflow-y-auto px-5 md:px-10">
      <div className={cn("mx-auto w-full max-w-[880px] pb-14", isDesktopApp() ? "pt-14" : "pt-8")}>
        <SettingsSectionHostContext value={host}>{children}</SettingsSectionHostContext>
      </div>
    </div>
  )
}
