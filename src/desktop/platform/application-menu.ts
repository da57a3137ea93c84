import { Menu } from "electron"

/** Electron supplies the label, shortcut and action of an item with a `role`. */
export type ApplicationMenuItem = Electron.MenuItemConstructorOptions

export const setApplicationMenu = (template: Array<ApplicationMenuItem>): void =>
  Menu.setApplicationMenu(Menu.buildFromTemplate(template))
