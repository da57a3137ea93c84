import { type ComponentType, createContext } from "react"

export interface ComposerSettingsEntryProps {
  readonly section: "skills" | "connectors"
}

/**
 * The "manage" entries of the composer's add menu. The frame around the composer supplies them: the main window opens
 * its own settings dialog, the call panel has to ask the main window.
 */
export const ComposerSettingsEntryContext = createContext<ComponentType<ComposerSettingsEntryProps> | null>(null)
