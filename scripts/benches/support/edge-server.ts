import { once } from "node:events"
import { request as httpRequest } from "node:http"
import { createSecureServer, type Http2ServerRequest, type Http2ServerResponse } from "node:http2"
import type { AddressInfo } from "node:net"
import { pipeline } from "node:stream"
import { createGzip } from "node:zlib"
import { makeCertificate } from "#local/backend/certificate.ts"
import { LOCAL_HOST_SUFFIX } from "#local/backend/hosts.ts"

const COMPRESSIBLE = /^(text\/(html|css|javascript)|application\/(javascript|json)|image\/svg)/
/** Pseudo-headers and those about the connection don't pass from one version of HTTP to the other. */
const UNFORWARDED = /^(:|connection$|keep-alive$|transfer-encoding$|content-length$)/

const forwarded = (headers: object) =>
  Object.fromEntries(Object.entries(headers).filter(([name]) => !UNFORWARDED.test(name)))

const forward = (origin: string, request: Http2ServerRequest, response: Http2ServerResponse): void => {
  const options = { method: request.method, path: request.url, headers: forwarded(request.headers) }
  const upstream = httpRequest(origin, options, (answer) => {
    const compresses = COMPRESSIBLE.test(answer.headers["content-type"] ?? "")
    response.writeHead(answer.statusCode!, {
      ...forwarded(answer.headers),
      ...(compresses && { "content-encoding": "gzip" }),
    })
    // Fails when the page has left before the answer's end, which every event stream does.
    pipeline([answer, ...(compresses ? [createGzip()] : []), response], () => {})
  })
  upstream.on("error", () => response.destroy())
  request.pipe(upstream)
}

/**
 * Serves the local backend as a deployment would, with HTTP/2 and gzip. By itself it sends three times the bytes, over
 * at most six connections, and a slow network would measure that instead of the app.
 */
export const startEdgeServer = async (backendOrigin: string) => {
  const { certificate, fingerprint, key } = makeCertificate(`*${LOCAL_HOST_SUFFIX}`)
  let admit: (path: string) => unknown = () => {}
  const server = createSecureServer({ key, cert: certificate }, async (request, response) => {
    await admit(request.url)
    if (!request.aborted) forward(backendOrigin, request, response)
  })
  await once(server.listen(0, "127.0.0.1"), "listening")
  return {
    browserFlags: [
      `--host-resolver-rules=MAP *${LOCAL_HOST_SUFFIX} 127.0.0.1:${(server.address() as AddressInfo).port}`,
      `--ignore-certificate-errors-spki-list=${fingerprint}`,
    ],
    /** From now on each request waits for the promise that `until` gives for it. */
    holdRequests: (until: (path: string) => Promise<void>): void => void (admit = until),
    stop: (): void => void server.close(),
  }
}
export type EdgeServer = Awaited<ReturnType<typeof startEdgeServer>>
