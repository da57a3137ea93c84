import type { Plugin, Rolldown } from "vite"

type Chunk = Rolldown.OutputChunk

// Modules are identified by a part of their path.
export const SHELL = "app-shell/root/authenticated-shell.tsx"
export const IDENTITY_CLIENT = "@auth0/auth0-spa-js"
export const route = (file: string) => `app-shell/routes/${file}?tsr-split=component`
export const SHARE_PAGE = route("share/$token.tsx")

/** Throws if no chunk contains the module: a renamed one would otherwise silently be neither preloaded nor counted. */
export const chunksHolding = (chunks: ReadonlyArray<Chunk>, module: string): ReadonlyArray<Chunk> => {
  const holders = chunks.filter(({ moduleIds }) => moduleIds.some((id) => id.includes(module)))
  if (holders.length === 0)
    throw new Error(`No module matches ${module}. Update its name in scripts/first-screen-*.ts or chunk-groups.ts.`)
  return holders
}

export const withStaticImports = (chunks: ReadonlyArray<Chunk>, roots: ReadonlyArray<Chunk>): ReadonlyArray<Chunk> => {
  const needed = new Set(roots)
  // Iterating over a set also visits the elements that are added meanwhile.
  for (const { imports } of needed) for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return [...needed]
}

/** The page's first script file. It blocks the parser until it has been downloaded. */
const CONFIGURATION_SCRIPT = '<script src="/env-config.js"'

const pathsOf = (files: ReadonlyArray<Chunk>): string => JSON.stringify(files.map(({ fileName }) => `/${fileName}`))

/**
 * A script instead of link tags, because the public share page must not preload the code of the signed-in app, and the
 * desktop app preloads nothing: its files are on the disk, and compiling them early would delay the app's start. The
 * links have the usual fetch priority, because Chromium fetches only six files at a time at a low one.
 */
const preloadInBrowsers = (everywhere: ReadonlyArray<Chunk>, signedIn: ReadonlyArray<Chunk>): string => `<script>
      if (!window.orvoDesktop)
        for (const href of ${pathsOf(everywhere)}.concat(/^\\/share\\/./.test(location.pathname) ? [] : ${pathsOf(signedIn)}))
          document.head.append(Object.assign(document.createElement("link"), { rel: "modulepreload", crossOrigin: "", href }))
    </script>
    `

/**
 * Adds the boot entry to the page, and preloads every file that Home needs, so that the browser fetches them all in one
 * round trip instead of discovering them import by import.
 */
export const loadFirstScreenEarly = (bootFile: string): Plugin => ({
  name: "orvo-first-screen-loading",
  // If index.html contained this entry, the bundler would merge it with the app's entry.
  buildStart() {
    this.emitFile({ type: "chunk", id: bootFile, name: "boot" })
  },
  transformIndexHtml: {
    order: "post",
    handler: (html, { bundle = {} }) => {
      const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
      const boot = chunks.find(({ isEntry, name }) => isEntry && name === "boot")!
      const filesOf = (...modules: Array<string>) =>
        withStaticImports(chunks, [boot, ...modules.flatMap((module) => chunksHolding(chunks, module))]).filter(
          (chunk) => chunk !== boot && !html.includes(chunk.fileName),
        )
      const everywhere = filesOf(IDENTITY_CLIENT)
      const home = filesOf(SHELL, route("home.tsx"), route("index.tsx")).filter((chunk) => !everywhere.includes(chunk))
      const attrs = { type: "module", async: true, crossorigin: true, fetchpriority: "high", src: `/${boot.fileName}` }
      if (!html.includes(CONFIGURATION_SCRIPT)) throw new Error(`The page no longer has ${CONFIGURATION_SCRIPT}.`)
      return {
        html: html.replace(CONFIGURATION_SCRIPT, (tag) => preloadInBrowsers(everywhere, home) + tag),
        tags: [{ tag: "script", attrs, injectTo: "head" }],
      }
    },
  },
})
