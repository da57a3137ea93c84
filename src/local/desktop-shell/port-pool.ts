import { once } from "node:events"
import { createServer, type RequestListener } from "node:http"
import type { AddressInfo } from "node:net"

/** Chromium's limit for HTTP/1.1. */
const CONNECTIONS_PER_PORT = 6

/**
 * One listener on as many ports as its open requests need. The real app speaks HTTP/2 to its backend; on a single port
 * here, six event streams would hold up every other request.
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
    /** An origin with a free connection, to be released when the request has ended. */
    reserve: async () => {
      const port = ports.find(({ open }) => open < CONNECTIONS_PER_PORT) ?? addPort()
      port.open += 1
      return { origin: await port.origin, release: (): void => void (port.open -= 1) }
    },
  }
}
