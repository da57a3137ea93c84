import { once } from "node:events"
import { createServer } from "node:net"
import { ExplainedFailure } from "./explained-failure.ts"

/** Checks that the port is free on the loopback address. Called before the build, to report a conflict at once. */
const freePort = async (variable: string, usual: number): Promise<number> => {
  const port = Number(process.env[variable] || usual)
  const probe = createServer()
  try {
    await once(probe.listen(port, "127.0.0.1"), "listening")
  } catch (error) {
    const { code, message } = error as NodeJS.ErrnoException
    const problem = code === "EADDRINUSE" ? `Port ${port} is taken by another program` : message.replace(/\.$/, "")
    throw new ExplainedFailure(`${problem}. Set ${variable} to a free port.`)
  }
  await once(probe.close(), "close")
  return port
}

export const freeWebPort = (): Promise<number> => freePort("ORVO_WEB_PORT", 4800)
export const freeDesktopPort = (): Promise<number> => freePort("ORVO_DESKTOP_PORT", 4810)
