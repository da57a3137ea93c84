import type { Writable } from "node:stream"
import { redactCredentials } from "./redaction.ts"

/**
 * Masks the secrets in all text that is written to the streams. Standard output ends up in terminals, system journals
 * and bug reports, and libraries write to it too, so the mask is on the stream itself.
 */
export const maskStreams = (streams: ReadonlyArray<Writable>): void => {
  for (const stream of streams) {
    const { write } = stream
    stream.write = (chunk: unknown, ...rest: ReadonlyArray<unknown>): boolean => {
      const text = Buffer.isBuffer(chunk) ? chunk.toString() : chunk
      const masked = typeof text === "string" ? redactCredentials(text) : text
      return Reflect.apply(write, stream, [masked === text ? chunk : masked, ...rest])
    }
  }
}
