import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { normalizePath, type Plugin } from "vite"
import { ROOT } from "./builds.ts"

export const GALLERY_ROOT = join(ROOT, "src/design-system/gallery")
const GALLERY_PAGE = join(GALLERY_ROOT, "index.html")

/** Serves the page of all components at /gallery. It lies outside the web app's root, so no build can take it along. */
export const serveGallery = (): Plugin => ({
  name: "orvo-gallery",
  // Libraries that the server first meets on this page would otherwise make it reload.
  config: () => ({ optimizeDeps: { entries: ["index.html", normalizePath(GALLERY_PAGE)] } }),
  configureServer: (server) => {
    const folder = normalizePath(join("/@fs", GALLERY_ROOT))
    server.middlewares.use("/gallery", (_request, response, next) => {
      readFile(GALLERY_PAGE, "utf8")
        .then((page) => server.transformIndexHtml("/gallery", page.replaceAll('"./', `"${folder}/`)))
        .then((page) => response.setHeader("content-type", "text/html").end(page), next)
    })
  },
})
