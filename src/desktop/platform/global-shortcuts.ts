import { globalShortcut } from "electron"

/** Key combinations that reach the app whichever program has the keyboard. */
export interface GlobalShortcuts {
  /** Answers false when the OS refuses, as it does for a combination that another program holds. */
  readonly register: (accelerator: string, onPress: () => void) => boolean
  readonly unregister: (accelerator: string) => void
}

export const globalShortcuts: GlobalShortcuts = {
  register: (accelerator, onPress) => globalShortcut.register(accelerator, onPress),
  unregister: (accelerator) => globalShortcut.unregister(accelerator),
}
