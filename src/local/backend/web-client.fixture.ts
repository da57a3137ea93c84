import { Effect, Stream } from "effect"
import { FetchHttpClient, HttpClient, HttpClientRequest } from "effect/http"
import { HttpApiClient } from "effect/http-api"
import { onTestFinished } from "vitest"
import { OrvoApi } from "./api.ts"
import { startBackend } from "./server.ts"
import { MARA, type World } from "./world.ts"

type Client = HttpApiClient.ForApi<typeof OrvoApi>

interface Connection {
  readonly world: World
  readonly origin: string
  /** A client that is signed in as Mara. */
  readonly api: Client
  readonly clientOf: (userId: string) => Client
  readonly setFlag: (flag: string, value: boolean) => void
  readonly advance: (ms: number) => void
}

/** Starts a backend with a manual clock for the current test, and a client for all declared endpoints. */
export const connectWeb = async (): Promise<Connection> => {
  let time = Date.parse("2026-03-10T09:00:00.000Z")
  const backend = await startBackend({ now: () => time })
  onTestFinished(backend.stop)
  const clientOf = (userId: string) =>
    HttpApiClient.make(OrvoApi, {
      baseUrl: backend.origin,
      transformClient: HttpClient.mapRequest(HttpClientRequest.bearerToken(backend.tokenOf(userId))),
    }).pipe(Effect.provide(FetchHttpClient.layer), Effect.runSync)
  return {
    world: backend.world,
    origin: backend.origin,
    api: clientOf(MARA.id),
    clientOf,
    setFlag: backend.setFlag,
    advance: (ms: number) => void (time += ms),
  }
}

export const run = Effect.runPromise

export const refusalOf = <A, E extends { readonly _tag: string }>(request: Effect.Effect<A, E>): Promise<string> =>
  run(Effect.map(Effect.flip(request), ({ _tag }) => _tag))

/** Opens a stream immediately. The returned function reads its first frames and closes it. */
export const listen = async <A, E, E2>(open: Effect.Effect<Stream.Stream<A, E2>, E>) => {
  const frames = await run(open)
  return (count: number) => run(Stream.runCollect(Stream.take(frames, count)))
}
