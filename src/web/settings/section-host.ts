import { createContext, use } from "react"
import type { OpenConnectorDetail } from "./settings-modal-state.ts"

/** What a pane can ask of whatever shows it: the dialog, or the customize page. */
export interface SettingsSectionHost {
  readonly scrollToTop: () => void
  readonly openConnectorDetail: OpenConnectorDetail
  /** Only the dialog has it. */
  readonly selectSection?: (sectionId: string) => void
}

export const unhostedOpenConnectorDetail: OpenConnectorDetail = () => {
  throw new Error(
    "openConnectorDetail was called outside a settings section host; mount the section under SettingsModal or CustomizeConnectorsTab, or provide SettingsSectionHostContext",
  )
}

export const SettingsSectionHostContext = createContext<SettingsSectionHost>({
  scrollToTop: () => {},
  openConnectorDetail: unhostedOpenConnectorDetail,
})

export const useSettingsSectionHost = (): SettingsSectionHost => use(SettingsSectionHostContext)
