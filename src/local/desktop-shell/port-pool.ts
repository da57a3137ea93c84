import { once } from "node:events"
import { createServer, type RequestListener } from "node:http"
import type { AddressInfo } from "node:net"

/** Chromium's limit for HTTP/1.1 connections to one port. */
const CONNECTIONS_PER_PORT = 6

/**
 * Serves one request listener. All requests to a host with limited connections share one port, for which Chromium opens
 * at most six, as behind a proxy without HTTP/2. All others get as many ports as they need.
 */
export const makePortPool = (listener: RequestListener) => {
  const ports: Array<{ readonly limitedHost: string; readonly origin: Promise<string>; open: number }> = []

  const addPort = (limitedHost: string) => {
    const server = createServer(listener).listen(0, "127.0.0.1").unref()
    const origin = once(server, "listening").then(() => `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    const port = { limitedHost, origin, open: 0 }
    ports.push(port)
    return port
  }

  return {
    /** Returns an origin for one request. Call `release` when the request has ended. */
    reserve: async (limitedHost = "") => {
      const isFree = ({ open }: { readonly open: number }) => limitedHost !== "" || open < CONNECTIONS_PER_PORT
      const port = ports.find((other) => other.limitedHost === limitedHost && isFree(other)) ?? addPort(limitedHost)
      port.open += 1
      return { origin: await port.origin, release: (): void => void (port.open -= 1) }
    },
  }
}
