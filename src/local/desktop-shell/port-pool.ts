import { once } from "node:events"
import { createServer, type RequestListener } from "node:http"
import type { AddressInfo } from "node:net"

/** Chromium's limit for HTTP/1.1 connections to one port. */
const CONNECTIONS_PER_PORT = 6

/**
 * Serves one request listener on as many ports as the open requests need. Otherwise six event streams would block all
 * other requests. The real app doesn't have this problem, because it uses HTTP/2.
 */
export const makePortPool = (listener: RequestListener) => {
  const ports: Array<{ readonly origin: Promise<string>; open: number }> = []

  const addPort = () => {
    const server = createServer(listener).listen(0, "127.0.0.1").unref()
    const origin = once(server, "listening").then(() => `http://127.0.0.1:${(server.address() as AddressInfo).port}`)
    const port = { origin, open: 0 }
    ports.push(port)
    return port
  }

  return {
    /** Returns an origin with a free connection. Call `release` when the request has ended. */
    reserve: async () => {
      const port = ports.find(({ open }) => open < CONNECTIONS_PER_PORT) ?? addPort()
      port.open += 1
      return { origin: await port.origin, release: (): void => void (port.open -= 1) }
    },
  }
}
