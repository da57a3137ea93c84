import type { AddressInfo, Server } from "node:net"

/** Listens on the loopback address. Returns the port, which is chosen by the system. */
export const listen = (server: Server): Promise<number> =>
  new Promise((resolve, reject) => {
    server.once("error", reject)
    server.listen(0, "127.0.0.1", () => resolve((server.address() as AddressInfo).port))
  })
