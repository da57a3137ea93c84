import { EventEmitter } from "node:events"
import type Electron from "electron"

type Handler = Parameters<Electron.IpcMain["handle"]>[1]

class LocalIpcMain extends EventEmitter {
  readonly #handlers = new Map<string, Handler>()

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`Attempted to register a second handler for '${channel}'`)
    this.#handlers.set(channel, handler)
  }

  removeHandler(channel: string): void {
    this.#handlers.delete(channel)
  }

  async invoke(event: unknown, channel: string, args: Array<unknown>): Promise<unknown> {
    const handler = this.#handlers.get(channel)
    const prefix = `Error invoking remote method '${channel}': `
    if (!handler) throw new Error(`${prefix}Error: No handler registered for '${channel}'`)
    try {
      return await handler(event as Electron.IpcMainInvokeEvent, ...args)
    } catch (error) {
      throw new Error(prefix + String(error), { cause: error })
    }
  }
}

export const ipcMain = new LocalIpcMain() satisfies Pick<Electron.IpcMain, "handle" | "removeHandler">
