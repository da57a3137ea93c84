import { Menu, nativeImage, Tray } from "electron"
import { Effect } from "effect"
import { TrayError } from "#contract/shell/desktop-errors.ts"
import { drawLiveDot, LIVE_DOT_SIZE, type LiveDot } from "./live-dot-bitmap.ts"

export interface TrayMenuItem {
  readonly id: string
  readonly label: string
  readonly type?: "separator" | "checkbox"
  readonly enabled?: boolean
  readonly checked?: boolean
  readonly click?: () => void
  readonly image?: LiveDot
}

export interface TrayHandle {
  readonly setImage: (imagePath: string) => void
  readonly setToolTip: (text: string) => void
  /** The text beside the icon; only the menu bar of macOS has one. */
  readonly setTitle: (text: string) => void
  readonly setContextMenu: (items: ReadonlyArray<TrayMenuItem>) => void
  readonly displayBalloon: (balloon: { readonly title: string; readonly content: string }) => void
  readonly destroy: () => void
}

export interface TrayFactory {
  readonly create: (iconPath: string) => Effect.Effect<TrayHandle, TrayError>
  readonly onLeftClick: (handle: TrayHandle, listener: () => void) => void
}

const drawnOnce = (dot: LiveDot): (() => Electron.NativeImage) => {
  const size = { width: LIVE_DOT_SIZE, height: LIVE_DOT_SIZE, scaleFactor: 2 }
  let image: Electron.NativeImage | undefined
  return () => (image ??= nativeImage.createFromBitmap(drawLiveDot(dot), size))
}
const liveDotImage = drawnOnce("live-dot")
const liveDotHollowImage = drawnOnce("live-dot-hollow")

/** A menu takes a single "&" as the mark of an access key and hides it: "Q&A" would read "QA". */
const asPlainText = (label: string): string => label.replaceAll("&", "&&")

const toPlatformMenuItem = ({
  click,
  image,
  label,
  type,
  ...item
}: TrayMenuItem): Electron.MenuItemConstructorOptions =>
  type === "separator"
    ? { type }
    : {
        ...item,
        label: asPlainText(label),
        type: type ?? "normal",
        ...(click && { click: () => click() }),
        ...(image && { icon: image === "live-dot" ? liveDotImage() : liveDotHollowImage() }),
      }

const toHandle = (tray: Tray): TrayHandle => ({
  setImage: (imagePath) => tray.setImage(nativeImage.createFromPath(imagePath)),
  setToolTip: (text) => tray.setToolTip(text),
  setTitle: (text) => {
    if (process.platform === "darwin") tray.setTitle(text)
  },
  setContextMenu: (items) => tray.setContextMenu(Menu.buildFromTemplate(items.map(toPlatformMenuItem))),
  displayBalloon: (balloon) => tray.displayBalloon(balloon),
  destroy: () => tray.destroy(),
})

export const makeTrayFactory = (): TrayFactory => {
  const trays = new WeakMap<TrayHandle, Tray>()
  return {
    create: (iconPath) =>
      Effect.try({
        try: () => {
          const tray = new Tray(nativeImage.createFromPath(iconPath))
          const handle = toHandle(tray)
          trays.set(handle, tray)
          return handle
        },
        catch: (cause) => new TrayError({ message: `Failed to create tray: ${String(cause)}` }),
      }),
    onLeftClick: (handle, listener) => void trays.get(handle)?.on("click", () => listener()),
  }
}
