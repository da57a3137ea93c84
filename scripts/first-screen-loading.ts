import type { HtmlTagDescriptor, Plugin, Rolldown } from "vite"

type Chunk = Rolldown.OutputChunk

// Modules are named by a part of their path.
export const SHELL = "app-shell/root/authenticated-shell.tsx"
export const IDENTITY_CLIENT = "@auth0/auth0-spa-js"
export const route = (file: string) => `app-shell/routes/${file}?tsr-split=component`

/** A module that has moved must fail the build: left out silently, it would be neither preloaded nor counted. */
export const chunksHolding = (chunks: ReadonlyArray<Chunk>, module: string): ReadonlyArray<Chunk> => {
  const holders = chunks.filter(({ moduleIds }) => moduleIds.some((id) => id.includes(module)))
  if (holders.length === 0)
    throw new Error(`No module matches ${module}. Update its name in scripts/first-screen-*.ts.`)
  return holders
}

export const withStaticImports = (chunks: ReadonlyArray<Chunk>, roots: ReadonlyArray<Chunk>): ReadonlyArray<Chunk> => {
  const needed = new Set(roots)
  // A set's loop also visits what is added on the way.
  for (const { imports } of needed) for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return [...needed]
}

/**
 * Adds the boot entry to the page, and names there every file that Home needs, so that the browser fetches them in one
 * round trip and doesn't discover them one import after another.
 */
export const loadFirstScreenEarly = (bootFile: string): Plugin => ({
  name: "orvo-first-screen-loading",
  // Written into index.html, it would be merged with the app's entry.
  buildStart() {
    this.emitFile({ type: "chunk", id: bootFile, name: "boot" })
  },
  transformIndexHtml: {
    order: "post",
    handler: (html, { bundle = {} }) => {
      const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
      const boot = chunks.find(({ isEntry, name }) => isEntry && name === "boot")!
      const home = [IDENTITY_CLIENT, SHELL, route("home.tsx"), route("index.tsx")]
      const files = withStaticImports(chunks, [boot, ...home.flatMap((module) => chunksHolding(chunks, module))])
      // Not at low priority: Chromium then fetches only six at a time.
      const preloads = files
        .filter((chunk) => chunk !== boot && !html.includes(chunk.fileName))
        .map(({ fileName }): HtmlTagDescriptor => ({
          tag: "link",
          attrs: { rel: "modulepreload", crossorigin: true, href: `/${fileName}` },
          injectTo: "head",
        }))
      const attrs = { type: "module", async: true, crossorigin: true, fetchpriority: "high", src: `/${boot.fileName}` }
      return [{ tag: "script", attrs, injectTo: "head" }, ...preloads]
    },
  },
})
