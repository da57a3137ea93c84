import { extname, join, relative, resolve, sep } from "node:path"

export const ENTRY_DOCUMENT = "index.html"
export const OVERLAY_ASSET_NAMES: ReadonlyArray<string> = [ENTRY_DOCUMENT, "overlay.js"]

/** The folders of the built pages, relative to the folder of the main program. */
export const resolvePageFolders = (scriptFolder: string) => ({
  webAppFolder: join(scriptFolder, "..", "dist"),
  overlayFolder: join(scriptFolder, "..", "overlay"),
})

/** The URL parser removes "..", but an encoded slash can still lead out of the folder once the path is decoded. */
const resolveInside = (folder: string, urlPath: string): string | undefined => {
  const root = resolve(folder)
  const file = resolve(root, `.${decodeURIComponent(urlPath)}`)
  return file === root || file.startsWith(root + sep) ? file : undefined
}

/** Undefined if the path leads out of the folder. A path without an extension is a route of the web app. */
export const resolveWebAppFile = (folder: string, urlPath: string): string | undefined => {
  const file = resolveInside(folder, urlPath)
  return file && (extname(file) ? file : join(folder, ENTRY_DOCUMENT))
}

export const resolveOverlayAssetPath = (folder: string, urlPath: string): string | undefined => {
  const file = resolveInside(folder, urlPath)
  return file && OVERLAY_ASSET_NAMES.includes(relative(folder, file)) ? file : undefined
}
