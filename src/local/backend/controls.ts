import type { IncomingMessage } from "node:http"
import { Effect } from "effect"
import { HttpRouter, HttpServerRequest, HttpServerResponse } from "effect/http"

/** A test asks that the next requests to a path go wrong. */
export interface Fault {
  readonly method?: string
  /** The path without its query; a pattern for paths that carry an id. */
  readonly path: string | RegExp
  /** How many requests it meets; one when absent. */
  readonly times?: number
  readonly delayMs?: number
  /** The request waits for this. */
  readonly until?: Promise<void>
  /** Answered in place of the handler's own. */
  readonly refuse?: { readonly status: number; readonly body?: unknown }
  /** Ends the connection without an answer. */
  readonly drop?: true
}

export interface ArrivedRequest {
  readonly method: string
  readonly path: string
  readonly query: string
  readonly headers: Readonly<Record<string, string | undefined>>
  readonly body: string
}

const REMEMBERED_REQUESTS = 10_000

/** Sits before every handler: remembers what arrives, and lets a test delay, refuse or drop it. */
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
        if (fault?.drop) {
          ;(request.source as IncomingMessage).socket.destroy()
          return HttpServerResponse.empty() // Nobody is there to read it.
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
      /** Keeps the request waiting until the returned function is called. A delay may run out on a busy machine. */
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
