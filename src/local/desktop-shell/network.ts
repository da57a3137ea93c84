import { readFile } from "node:fs/promises"
import { extname } from "node:path"
import { fileURLToPath } from "node:url"
import { setting } from "./setting.ts"
import { followSignedInUser } from "./system-privacy.ts"

const CONTENT_TYPES: Record<string, string> = {
  ".css": "text/css",
  ".html": "text/html",
  ".ico": "image/x-icon",
  ".js": "text/javascript",
  ".json": "application/json",
  ".mjs": "text/javascript",
  ".mp3": "audio/mpeg",
  ".mp4": "video/mp4",
  ".png": "image/png",
  ".svg": "image/svg+xml",
  ".txt": "text/plain",
  ".wasm": "application/wasm",
  ".webp": "image/webp",
  ".woff2": "font/woff2",
}

/** Node's error codes with the matching errors of Chromium's network stack, which the app expects. */
const NETWORK_ERRORS: Record<string, string> = {
  ECONNREFUSED: "net::ERR_CONNECTION_REFUSED",
  ECONNRESET: "net::ERR_CONNECTION_RESET",
  ENOENT: "net::ERR_FILE_NOT_FOUND",
  ENOTFOUND: "net::ERR_NAME_NOT_RESOLVED",
  UND_ERR_SOCKET: "net::ERR_CONNECTION_CLOSED",
}

const networkError = (error: unknown): Error => {
  if (error instanceof Error && error.name === "AbortError") return error
  const { code } = ((error as Error).cause ?? error) as { code?: string }
  return new Error(NETWORK_ERRORS[code ?? ""] ?? "net::ERR_FAILED", { cause: error })
}

const readLocalFile = async (url: URL): Promise<Response> => {
  const path = fileURLToPath(url)
  return new Response(await readFile(path), {
    headers: { "content-type": CONTENT_TYPES[extname(path).toLowerCase()] ?? "application/octet-stream" },
  })
}

/** Replaces a local host name, which this process can't resolve, by the backend's address. */
const onThisMachine = (url: URL): URL => {
  const hosts = setting.localHosts
  if (!hosts || !url.hostname.endsWith(hosts.suffix)) return url
  return new URL(url.pathname + url.search, hosts.httpOrigin)
}

const MAX_REDIRECTS = 20

/** Sends a request to the network, without the handlers of custom schemes. */
export const fetchFromNetwork = async (request: Request, redirects = 0): Promise<Response> => {
  const url = new URL(request.url)
  try {
    if (url.protocol === "file:") return await readLocalFile(url)
    followSignedInUser(request)
    const headers = new Headers(request.headers)
    headers.set("x-forwarded-host", url.host)
    headers.set("x-forwarded-proto", url.protocol.slice(0, -1))
    const response = await fetch(onThisMachine(url), {
      method: request.method,
      headers,
      body: request.body,
      signal: request.signal,
      redirect: "manual",
      ...(request.body && { duplex: "half" }),
    } as RequestInit)
    const location = response.headers.get("location")
    if (request.redirect !== "follow" || !location || response.status < 300 || response.status > 399) return response
    if (redirects === MAX_REDIRECTS) throw new Error("net::ERR_TOO_MANY_REDIRECTS")
    return fetchFromNetwork(new Request(new URL(location, url), { signal: request.signal }), redirects + 1)
  } catch (error) {
    throw networkError(error)
  }
}
