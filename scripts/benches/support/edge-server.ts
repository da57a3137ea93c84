import { once } from "node:events"
import { createSecureServer } from "node:http2"
import type { AddressInfo } from "node:net"
import { makeCertificate } from "#local/backend/network/certificate.ts"
import { forwardRequest } from "#local/backend/network/forward-request.ts"
import { LOCAL_HOST_SUFFIX } from "#local/backend/hosts.ts"

/**
 * Serves the local backend as a deployment would, with HTTP/2 and gzip. By itself it sends three times the bytes, over
 * at most six connections, and a slow network would measure that instead of the app.
 */
export const startEdgeServer = async (backendOrigin: string) => {
  const { certificate, fingerprint, key } = makeCertificate(`*${LOCAL_HOST_SUFFIX}`)
  let admit: (path: string) => unknown = () => {}
  const server = createSecureServer({ key, cert: certificate }, async (request, response) => {
    await admit(request.url)
    if (!request.aborted) forwardRequest(backendOrigin, request, response, { gzip: true })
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
