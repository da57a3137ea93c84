import { pathToFileURL } from "node:url"
import { net, protocol, session } from "electron"

export interface ReceivedResponse {
  readonly url: string
  readonly headers: Record<string, Array<string>>
}

/** The traffic and the permissions of all pages in one partition. */
export interface WebViewSession {
  readonly serveScheme: (scheme: string, answer: (url: string) => Promise<Response>) => void
  /** Every response passes through the one rewriter that was set last. */
  readonly rewriteHeaders: (rewrite: (response: ReceivedResponse) => Record<string, Array<string>>) => void
  readonly decidePermissions: (isGranted: (permission: string) => boolean) => void
}

/** To be called before the shell is ready: pages of the scheme get hosts, paths, storage and `fetch`. */
export const registerPrivilegedScheme = (scheme: string): void =>
  protocol.registerSchemesAsPrivileged([
    { scheme, privileges: { standard: true, secure: true, supportFetchAPI: true } },
  ])

const makeWebViewSession = (partition: () => Electron.Session): WebViewSession => ({
  serveScheme: (scheme, answer) => partition().protocol.handle(scheme, ({ url }) => answer(url)),
  rewriteHeaders: (rewrite) =>
    partition().webRequest.onHeadersReceived(({ responseHeaders = {}, url }, callback) =>
      callback({ responseHeaders: rewrite({ url, headers: responseHeaders }) }),
    ),
  decidePermissions: (isGranted) =>
    partition().setPermissionRequestHandler((_page, permission, callback) => callback(isGranted(permission))),
})

export const defaultWebViewSession = makeWebViewSession(() => session.defaultSession)

/** The shell reads the file and names its type. */
export const respondWithFile = (path: string): Promise<Response> => net.fetch(pathToFileURL(path).href)
