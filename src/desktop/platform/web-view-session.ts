import { rm } from "node:fs/promises"
import { join } from "node:path"
import { pathToFileURL } from "node:url"
import { app, net, protocol, session } from "electron"

export const OVERLAY_PARTITION = "orvo-overlay"
/**
 * The main process's requests to the backend use a network stack of their own, which can be reset without the pages'.
 */
export const MAIN_API_PARTITION = "orvo-main-api"

export type ResponseHeaders = Record<string, Array<string>>
export type RequestHeaders = Record<string, string>
export type SessionFetch = (input: string | Request, init?: RequestInit) => Promise<Response>

export interface ReceivedResponse {
  readonly url: string
  readonly headers: ResponseHeaders
}

/** A frame's request for a permission, or its check whether it has one. */
export interface PermissionQuery {
  readonly permission: string
  readonly frameUrl: string
  readonly isTopFrame: boolean
}

/** The traffic and the permissions of one partition. Usable once Electron is ready. */
export interface WebViewSession {
  /** Handles every request of the scheme. If the promise rejects, the request fails. */
  readonly serveScheme: (scheme: string, answer: (request: Request) => Promise<Response>) => void
  /** A partition has at most one rewriter of each kind; setting one replaces the previous one. */
  readonly rewriteResponseHeaders: (rewrite: (response: ReceivedResponse) => ResponseHeaders) => void
  readonly rewriteRequestHeaders: (urlPattern: string, rewrite: (headers: RequestHeaders) => RequestHeaders) => void
  readonly decidePermissions: (isGranted: (query: PermissionQuery) => boolean) => void
  /** Certificates that the rule doesn't accept are verified as usual. */
  readonly acceptCertificates: (isAccepted: (host: string, certificatePem: string) => boolean) => void
  /** Bypasses the handlers of `serveScheme`. */
  readonly fetch: SessionFetch
  readonly resolveProxy: (url: string) => Promise<string>
  readonly closeAllConnections: () => Promise<void>
  readonly clearHostResolverCache: () => Promise<void>
}

export interface WebViewSessions {
  /** The main window's and the call panel's. */
  readonly default: WebViewSession
  readonly overlay: WebViewSession
  readonly mainApi: WebViewSession
}

/** Electron's result codes for a certificate verification. */
const ACCEPT = 0
const VERIFY_AS_USUAL = -3

/**
 * Must be called before Electron is ready. Gives the scheme's pages hosts, paths, storage and `fetch`, and lets their
 * compiled scripts be cached between launches.
 */
export const registerPrivilegedScheme = (scheme: string): void =>
  protocol.registerSchemesAsPrivileged([
    { scheme, privileges: { standard: true, secure: true, supportFetchAPI: true, codeCache: true } },
  ])

/**
 * Must be called before Electron is ready. The conversations that a user has read would stay in the cache after the
 * sign-out. Earlier releases had one, which Electron itself doesn't clear while caching is off.
 */
export const disableDiskCache = (): void => {
  app.commandLine.appendSwitch("disable-http-cache")
  const removeOldCache = () => rm(join(app.getPath("userData"), "Cache"), { recursive: true, force: true })
  void app
    .whenReady()
    .then(removeOldCache)
    .catch(() => {}) // The next launch tries again.
}

/**
 * Must be called before Electron is ready. Behind a proxy without HTTP/2, the pages would share six connections to the
 * backend, which the event streams of a single call would occupy.
 */
export const liftConnectionLimit = (url: string): void =>
  app.commandLine.appendSwitch("ignore-connections-limit", URL.parse(url)?.hostname ?? "")

const makeWebViewSession = (partition: () => Electron.Session): WebViewSession => ({
  serveScheme: (scheme, answer) => partition().protocol.handle(scheme, answer),
  rewriteResponseHeaders: (rewrite) =>
    partition().webRequest.onHeadersReceived(({ responseHeaders = {}, url }, callback) =>
      callback({ responseHeaders: rewrite({ url, headers: responseHeaders }) }),
    ),
  rewriteRequestHeaders: (urlPattern, rewrite) =>
    partition().webRequest.onBeforeSendHeaders({ urls: [urlPattern] }, ({ requestHeaders }, callback) =>
      callback({ requestHeaders: rewrite(requestHeaders) }),
    ),
  decidePermissions: (isGranted) => {
    partition().setPermissionRequestHandler((_page, permission, callback, { isMainFrame, requestingUrl }) =>
      callback(isGranted({ permission, frameUrl: requestingUrl, isTopFrame: isMainFrame })),
    )
    // Without this handler Electron answers nearly every check with "granted", and the page never makes a request.
    partition().setPermissionCheckHandler((_page, permission, origin, { isMainFrame, requestingUrl }) =>
      isGranted({ permission, frameUrl: requestingUrl ?? origin, isTopFrame: isMainFrame }),
    )
  },
  acceptCertificates: (isAccepted) =>
    partition().setCertificateVerifyProc(({ certificate, hostname }, callback) =>
      callback(isAccepted(hostname, certificate.data) ? ACCEPT : VERIFY_AS_USUAL),
    ),
  fetch: (input, init) => partition().fetch(input, { ...init, bypassCustomProtocolHandlers: true }),
  resolveProxy: (url) => partition().resolveProxy(url),
  closeAllConnections: () => partition().closeAllConnections(),
  clearHostResolverCache: () => partition().clearHostResolverCache(),
})

export const webViewSessions: WebViewSessions = {
  default: makeWebViewSession(() => session.defaultSession),
  overlay: makeWebViewSession(() => session.fromPartition(OVERLAY_PARTITION)),
  mainApi: makeWebViewSession(() => session.fromPartition(MAIN_API_PARTITION)),
}

/** Electron reads the file and sets the content type. */
export const respondWithFile = (path: string): Promise<Response> => net.fetch(pathToFileURL(path).href)
