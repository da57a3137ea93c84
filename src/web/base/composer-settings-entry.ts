import { type ComponentType, createContext } from "react"

export interface ComposerSettingsEntryProps {
  readonly section: "skills" | "connectors"
}

/**
 * The "manage" entries of the composer's add menu. The window around the composer provides them: the main window opens
 * its own settings dialog, while the call panel has to ask the main window.
 */
export const ComposerSettingsEntryContext = createContext<ComponentType<ComposerSettingsEntryProps> | null>(null)
