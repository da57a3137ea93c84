import { globalShortcut } from "electron"

/** Keyboard shortcuts that work even if another app has the focus. */
export interface GlobalShortcuts {
  /** Returns false if the OS refuses, for example because another app uses the shortcut. */
  readonly register: (accelerator: string, onPress: () => void) => boolean
  readonly unregister: (accelerator: string) => void
}

export const globalShortcuts: GlobalShortcuts = {
  register: (accelerator, onPress) => globalShortcut.register(accelerator, onPress),
  unregister: (accelerator) => globalShortcut.unregister(accelerator),
}
