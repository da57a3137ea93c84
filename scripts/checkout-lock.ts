import { createHash } from "node:crypto"
import { once } from "node:events"
import { rmSync } from "node:fs"
import { connect, createServer } from "node:net"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { text } from "node:stream/consumers"
import { ExplainedFailure } from "./explained-failure.ts"

/** Not in the checkout, because the path of a Unix socket is limited to about 100 characters. */
const socketOf = (checkout: string): string => {
  const name = `orvo-${createHash("sha256").update(checkout).digest("hex").slice(0, 16)}`
  return process.platform === "win32" ? `\\\\.\\pipe\\${name}` : join(tmpdir(), `${name}.sock`)
}

/**
 * Ensures that only one Orvo runs in a checkout, because each of them reads `build` and writes `.local`. The lock is a
 * listening socket: unlike a file with a process id, it can't outlive its process.
 */
export const lockCheckout = async (checkout: string, command: string): Promise<void> => {
  const socket = socketOf(checkout)
  const holder = await text(connect(socket)).catch(() => undefined) // The lock is free.
  if (holder !== undefined) {
    throw new ExplainedFailure(
      `Orvo already runs from this folder: ${holder}.\nEnd it with Ctrl+C first, or run a second Orvo from another checkout.`,
    )
  }
  const removeSocketFile = () => process.platform !== "win32" && rmSync(socket, { force: true })
  removeSocketFile() // A killed process leaves its socket file behind.
  const server = createServer((asker) => asker.on("error", () => {}).end(`"${command}", process ${process.pid}`))
  await once(server.listen(socket).unref(), "listening")
  process.on("exit", removeSocketFile)
}
