import type { IncomingMessage } from "node:http"
import { Effect } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse } from "effect/http"

/** Makes the next requests to a path fail or wait, for tests. */
export interface Fault {
  readonly method?: string
  /** The path without its query string, or a pattern for paths that contain an id. */
  readonly path: string | RegExp
  /** The number of requests that are affected. Defaults to one. */
  readonly times?: number
  readonly delayMs?: number
  /** Delays the request until this resolves. */
  readonly until?: Promise<void>
  /** The response that replaces the handler's. */
  readonly refuse?: { readonly status: number; readonly body?: unknown }
  /** Closes the connection without a response: instead of handling the request, or after it. */
  readonly drop?: true | "answer"
}

export interface ArrivedRequest {
  readonly method: string
  readonly path: string
  readonly query: string
  readonly headers: Readonly<Record<string, string | undefined>>
  readonly body: string
}

const REMEMBERED_REQUESTS = 10_000

/** Middleware that records all requests, and lets tests delay, refuse or drop them. */
export const makeTrafficControls = () => {
  const arrived: Array<ArrivedRequest> = []
  let faults: Array<{ readonly fault: Fault; left: number }> = []

  const takeFault = (method: string, path: string): Fault | undefined => {
    const found = faults.find(
      ({ fault }) =>
        (fault.method ?? method) === method &&
        (typeof fault.path === "string" ? fault.path === path : fault.path.test(path)),
    )
    if (found && --found.left === 0) faults = faults.filter((other) => other !== found)
    return found?.fault
  }

  const middleware = HttpRouter.middleware(
    (handler) =>
      Effect.gen(function* () {
        const request = yield* HttpServerRequest.HttpServerRequest
        const { pathname, search } = new URL(request.url, "http://backend")
        const { headers, method } = request
        const body = headers["content-type"]?.startsWith("application/json") ? yield* Effect.orDie(request.text) : ""
        arrived.push({ method, path: pathname, query: search, headers, body })
        if (arrived.length > REMEMBERED_REQUESTS) arrived.shift()
        const fault = takeFault(method, pathname)
        if (fault?.delayMs) yield* Effect.sleep(fault.delayMs)
        if (fault?.until) yield* Effect.promise(() => fault.until!)
        if (fault?.refuse) {
          const { body: answer = {}, status } = fault.refuse
          return HttpServerResponse.jsonUnsafe(answer, { status })
        }
        if (fault?.drop === "answer") yield* handler
        if (fault?.drop) {
          ;(request.source as IncomingMessage).socket.destroy()
          return HttpServerResponse.empty() // Never sent, because the connection is closed.
        }
        return yield* handler
      }),
    { global: true },
  )

  const addFault = (fault: Fault): void => void faults.push({ fault, left: fault.times ?? 1 })

  return {
    middleware,
    controls: {
      addFault,
      /** Holds the request until the returned function is called. On a busy machine, a delay might be too short. */
      hold: (fault: Omit<Fault, "delayMs" | "until">): (() => void) => {
        const { promise, resolve } = Promise.withResolvers<void>()
        addFault({ ...fault, until: promise })
        return resolve
      },
      clearFaults: (): void => void (faults = []),
      requestsTo: (path: string | RegExp): ReadonlyArray<ArrivedRequest> =>
        arrived.filter((request) => (typeof path === "string" ? request.path === path : path.test(request.path))),
    },
  }
}
