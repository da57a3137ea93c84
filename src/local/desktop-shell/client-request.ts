import { EventEmitter } from "node:events"
import { Readable } from "node:stream"
import type { ReadableStream as WebStream } from "node:stream/web"

export interface RequestOptions {
  readonly protocol?: string
  readonly hostname?: string
  readonly port?: number | string
  readonly path?: string
  readonly method?: string
  readonly headers?: Record<string, string>
}

/** A request with the interface of Node's `ClientRequest`, which the updater uses. Follows redirects automatically. */
export class LocalClientRequest extends EventEmitter {
  readonly #aborted = new AbortController()
  readonly #send: () => Promise<Response>

  constructor(options: RequestOptions, fetch: (url: string, init: RequestInit) => Promise<Response>) {
    super()
    const { headers = {}, hostname, method = "GET", path = "/", port, protocol = "http:" } = options
    const url = `${protocol}//${hostname}${port ? `:${port}` : ""}${path}`
    this.#send = () => fetch(url, { method, headers, signal: this.#aborted.signal })
  }

  end(): void {
    this.#send().then(
      ({ body, headers, status, statusText }) => {
        const stream = body ? Readable.fromWeb(body as WebStream) : Readable.from([])
        const head = { statusCode: status, statusMessage: statusText, headers: Object.fromEntries(headers) }
        this.emit("response", Object.assign(stream, head))
      },
      (error: unknown) => this.emit(this.#aborted.signal.aborted ? "abort" : "error", error),
    )
  }

  abort(): void {
    this.#aborted.abort()
  }
}
