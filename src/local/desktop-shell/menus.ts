import { EventEmitter } from "node:events"
import type Electron from "electron"
import { app } from "./application.ts"
import { desktopChanged, showNotification } from "./desktop.ts"
import { LocalImage, nativeImage } from "./images.ts"
import { setting } from "./setting.ts"
import { LocalBrowserWindow, setAppHidden } from "./windows.ts"

const ROLE_LABELS: Record<string, string> = {
  about: `About ${app.name}`,
  appmenu: app.name,
  editmenu: "Edit",
  filemenu: "File",
  forcereload: "Force Reload",
  hideothers: "Hide Others",
  resetzoom: "Actual Size",
  selectall: "Select All",
  toggledevtools: "Toggle Developer Tools",
  togglefullscreen: "Toggle Full Screen",
  unhide: "Show All",
  viewmenu: "View",
  windowmenu: "Window",
  zoomin: "Zoom In",
  zoomout: "Zoom Out",
}

/** What the simulated roles do. As in Electron, those for pages act on the focused window's own page, not its views. */
const ROLE_ACTIONS: Record<string, (window: LocalBrowserWindow | null) => void> = {
  hide: () => setAppHidden(true),
  quit: () => app.quit(),
  reload: (window) => window?.webContents.reload(),
  togglefullscreen: (window) => window?.setFullScreen(!window.isFullScreen()),
}

/** The items that the simulated menus contain. */
const ROLE_MENUS: Record<string, Array<Electron.MenuItemConstructorOptions>> = {
  appMenu: [{ role: "hide" }, { role: "quit" }],
  fileMenu: [{ role: "quit" }],
}

const roleLabel = (role: string | undefined): string =>
  role === undefined ? "" : (ROLE_LABELS[role.toLowerCase()] ?? role.charAt(0).toUpperCase() + role.slice(1))

export class LocalMenuItem {
  readonly id: string
  readonly label: string
  readonly type: string
  readonly role: string | undefined
  readonly accelerator: string | undefined
  readonly icon: string
  readonly submenu: LocalMenu | undefined
  enabled: boolean
  visible: boolean
  checked: boolean
  readonly #click: Electron.MenuItemConstructorOptions["click"]

  constructor(options: Electron.MenuItemConstructorOptions) {
    this.id = options.id ?? ""
    this.label = options.label ?? roleLabel(options.role)
    this.role = options.role
    const submenu = ROLE_MENUS[options.role ?? ""] ?? options.submenu
    this.type = options.type ?? (submenu ? "submenu" : "normal")
    this.accelerator = options.accelerator ?? undefined
    this.icon = options.icon instanceof LocalImage ? options.icon.toDataURL() : ""
    this.submenu = Array.isArray(submenu) ? LocalMenu.buildFromTemplate(submenu) : undefined
    this.enabled = options.enabled ?? true
    this.visible = options.visible ?? true
    this.checked = options.checked ?? false
    this.#click = options.click
  }

  /** Called when the user clicks the item. */
  press(): void {
    if (!this.enabled) return
    if (this.type === "checkbox") this.checked = !this.checked
    if (this.role) ROLE_ACTIONS[this.role.toLowerCase()]?.(LocalBrowserWindow.getFocusedWindow())
    this.#click?.(this as unknown as Electron.MenuItem, undefined, {} as Electron.KeyboardEvent)
    desktopChanged()
  }
}

export class LocalMenu extends EventEmitter {
  readonly items: Array<LocalMenuItem>

  constructor(items: Array<LocalMenuItem> = []) {
    super()
    this.items = items
  }

  static buildFromTemplate(template: ReadonlyArray<Electron.MenuItemConstructorOptions>): LocalMenu {
    return new LocalMenu(template.map((options) => new LocalMenuItem(options)))
  }

  static setApplicationMenu(menu: LocalMenu | null): void {
    menus.application = menu
    desktopChanged()
  }

  static getApplicationMenu(): LocalMenu | null {
    return menus.application
  }

  /** Only on macOS, which ignores an action that it doesn't know. */
  static sendActionToFirstResponder(action: string): void {
    if (setting.platform === "darwin" && action === "unhideWithoutActivation") setAppHidden(false)
  }

  getMenuItemById(id: string): LocalMenuItem | null {
    for (const item of this.items) {
      const found = item.id === id ? item : item.submenu?.getMenuItemById(id)
      if (found) return found
    }
    return null
  }
}

type ShownImage = Pick<Electron.NativeImage, "isEmpty" | "isMacTemplateImage" | "toDataURL">

type OfferedByTray = Pick<
  Electron.Tray,
  "destroy" | "displayBalloon" | "isDestroyed" | "setImage" | "setTitle" | "setToolTip"
>

export class LocalTray extends EventEmitter implements OfferedByTray {
  image: ShownImage
  toolTip = ""
  title = ""
  menu: LocalMenu | null = null
  #destroyed = false

  constructor(image: ShownImage | string) {
    super()
    this.image = typeof image === "string" ? nativeImage.createFromPath(image) : image
    if (this.image.isEmpty()) throw new Error("Failed to load image for the tray")
    menus.trays.push(this)
    desktopChanged()
  }

  setImage(image: ShownImage | string): void {
    this.image = typeof image === "string" ? nativeImage.createFromPath(image) : image
    desktopChanged()
  }

  setToolTip(text: string): void {
    this.toolTip = text
    desktopChanged()
  }

  setTitle(title: string): void {
    this.title = title
    desktopChanged()
  }

  setContextMenu(menu: LocalMenu | null): void {
    this.menu = menu
    desktopChanged()
  }

  displayBalloon({ content, title }: Electron.DisplayBalloonOptions): void {
    showNotification({ title, body: content })
  }

  destroy(): void {
    this.#destroyed = true
    menus.trays = menus.trays.filter((tray) => tray !== this)
    desktopChanged()
  }

  isDestroyed(): boolean {
    return this.#destroyed
  }
}

export const menus = { application: null as LocalMenu | null, trays: [] as Array<LocalTray> }
