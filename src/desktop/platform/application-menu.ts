import { Menu } from "electron"

/** An item with a `role` brings the shell's own label, shortcut and effect. */
export type ApplicationMenuItem = Electron.MenuItemConstructorOptions

export const setApplicationMenu = (template: Array<ApplicationMenuItem>): void =>
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
