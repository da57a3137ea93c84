import { readFileSync } from "node:fs"
import { extname, join, resolve, sep } from "node:path"
import type { ReceivedResponse, WebViewSession } from "../platform/web-view-session.ts"
import { buildRendererCsp, inlineScriptCspHashes } from "./renderer-policy.ts"

export const ORVO_PROTOCOL = "orvo"

const ENTRY_DOCUMENT = "index.html"

/** The file that an address names; none when it would lead out of the folder. An address without extension is a route. */
export const resolveWebAppFile = (folder: string, url: string): string | undefined => {
  const file = resolve(folder, `.${decodeURIComponent(new URL(url).pathname)}`)
  if (file !== folder && !file.startsWith(folder + sep)) return undefined
  return extname(file) ? file : join(folder, ENTRY_DOCUMENT)
}

const withHeader = (headers: ReceivedResponse["headers"], name: string, value: string) => ({
  ...Object.fromEntries(Object.entries(headers).filter(([other]) => other.toLowerCase() !== name.toLowerCase())),
  [name]: [value],
})

/** Serves the web app's own files, and fences its pages in. */
export const hardenWebViews = (deps: {
  readonly session: WebViewSession
  readonly webAppFolder: string
  readonly apiBaseUrl: string
  readonly respondWithFile: (path: string) => Promise<Response>
}): void => {
  const { origin: appOrigin, host: appHost } = new URL(deps.apiBaseUrl)
  const policy = buildRendererCsp(
    appOrigin,
    inlineScriptCspHashes(readFileSync(join(deps.webAppFolder, ENTRY_DOCUMENT), "utf8")),
  )
  deps.session.serveScheme(ORVO_PROTOCOL, async (url) => {
    const file = resolveWebAppFile(deps.webAppFolder, url)
    return file ? deps.respondWithFile(file) : new Response("Forbidden", { status: 403 })
  })
  deps.session.rewriteHeaders(({ headers, url }) => {
    if (url.startsWith(`${ORVO_PROTOCOL}://`)) return withHeader(headers, "Content-Security-Policy", policy)
    // The backend answers its own origin; the same page lives under another one here.
    if (URL.parse(url)?.host === appHost) return withHeader(headers, "Access-Control-Allow-Origin", "orvo://desktop")
    return headers
  })
  deps.session.decidePermissions((permission) => permission === "media")
}
