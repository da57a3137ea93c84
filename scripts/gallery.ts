import { readFile } from "node:fs/promises"
import { join } from "node:path"
import { normalizePath, type Plugin } from "vite"
import { ROOT } from "./builds.ts"

export const GALLERY_ROOT = join(ROOT, "src/design-system/gallery")
const GALLERY_PAGE = join(GALLERY_ROOT, "index.html")

/** Serves the design system's gallery at /gallery. It is outside the web app's root, so it is never part of a build. */
export const serveGallery = (): Plugin => ({
  name: "orvo-gallery",
  // Lets the server bundle the page's libraries at its start. Otherwise the page would reload when they are discovered.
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
