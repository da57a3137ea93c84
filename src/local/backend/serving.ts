import { Context, Effect, Layer, Record, Schema, SchemaIssue } from "effect"
import { type HttpRouter, HttpServerResponse } from "effect/http"
import {
  type HttpApi,
  HttpApiBuilder,
  type HttpApiEndpoint,
  type HttpApiError,
  type HttpApiGroup,
  HttpApiMiddleware,
} from "effect/http-api"
import { HttpApiDecodeError, InputCheck } from "#web/api/common/input-check.ts"
import { Backend } from "./services.ts"

type Handler<Endpoint extends HttpApiEndpoint.Constraint> = HttpApiEndpoint.Handler<
  Endpoint,
  HttpApiEndpoint.MiddlewareError<Endpoint>,
  HttpApiEndpoint.MiddlewareProvides<Endpoint> | HttpRouter.Provided
>

type Handlers<Group extends HttpApiGroup.Constraint> = {
  readonly [Name in keyof Group["endpoints"]]?: Handler<Group["endpoints"][Name]>
}

export interface Served {
  readonly group: string
  readonly makeHandlers: (backend: Backend["Service"]) => Readonly<Record<string, unknown>>
}

/** Declares handlers for some or all endpoints of a group. Several files can each serve a part of one group. */
export const serve = <Group extends HttpApiGroup.Constraint>(
  group: Group,
  makeHandlers: (backend: Backend["Service"]) => Handlers<Group>,
): Served => ({ group: group.identifier, makeHandlers })

/** The local backend's response for an endpoint that is declared but has no handler. */
const EndpointNotServed = Schema.TaggedStruct("EndpointNotServed", {
  message: Schema.String,
  group: Schema.String,
  endpoint: Schema.String,
})

interface Target {
  readonly group: { readonly identifier: string }
  readonly endpoint: { readonly identifier: string }
}

const notServed = (target: Target) => {
  const [group, endpoint] = [target.group.identifier, target.endpoint.identifier]
  const message = `The local backend doesn't serve ${group}.${endpoint} yet.`
  const error = EndpointNotServed.make({ message, group, endpoint })
  return Effect.succeed(HttpServerResponse.jsonUnsafe(error, { status: 501 }))
}

const listIssues = SchemaIssue.makeFormatterStandardSchemaV1()

/** Reports invalid input to the caller. A response that doesn't match its schema is a bug in the backend. */
const refuseInput = (error: HttpApiError.HttpApiSchemaError) => {
  if (error.kind === "Body" || error.kind === "ResponseHeaders") return Effect.die(error)
  const issues = listIssues(error.cause.issue).issues.map(({ message, path = [] }) => ({
    path: path.map((key) => (typeof key === "number" ? key : String(key))),
    message,
  }))
  return Effect.fail(new HttpApiDecodeError({ message: error.cause.message, issues }))
}

/** Replaces middleware that isn't implemented by one that refuses every request, so that no check is skipped. */
const missingMiddleware = (api: HttpApi.Top, provided: Context.Context<never>) => {
  const refuse = (_handler: unknown, target: Target) => notServed(target)
  const standIn = (key: HttpApiMiddleware.AnyService) =>
    HttpApiMiddleware.isSecurity(key) ? Record.map(key.security, () => refuse) : refuse
  const missing = Object.values(api.groups)
    .flatMap((group) => Object.values(group.endpoints))
    .flatMap((endpoint) => Array.from(endpoint.middlewares) as Array<HttpApiMiddleware.AnyService>)
    .filter((key) => Context.getOrUndefined(provided, key) === undefined)
  return Layer.succeedContext(
    missing.reduce((context, key) => Context.add(context, key, standIn(key)), Context.empty()),
  )
}

interface OpenHandlers {
  readonly handleAll: (handlers: Readonly<Record<string, unknown>>) => OpenHandlers
}

const groupLayer = (
  api: HttpApi.Top,
  group: HttpApiGroup.Top,
  written: ReadonlyArray<Readonly<Record<string, unknown>>>,
) => {
  const isWritten = (name: string) => written.some((handlers) => name in handlers)
  const rest = Record.map(
    Record.filter(group.endpoints, (_, name) => !isWritten(name)),
    () => notServed,
  )
  // Untyped, because `serve` has already checked the type of each handler.
  const addAll = (open: OpenHandlers) => [...written, rest].reduce((all, handlers) => all.handleAll(handlers), open)
  return HttpApiBuilder.group(api, group.identifier, addAll as never) as Layer.Layer<
    HttpApiGroup.Service<string, string>
  >
}

/**
 * The routes of all declared endpoints. Each checks the caller and the input. An endpoint without a handler then
 * answers 501 with `EndpointNotServed`. Implemented middleware, such as `Authorization`, must be provided to this
 * layer.
 */
export const serveApi = (declared: HttpApi.Constraint, served: ReadonlyArray<Served>) =>
  Layer.unwrap(
    Effect.gen(function* () {
      const backend = yield* Backend
      const api = (declared as HttpApi.Top).middleware(InputCheck) as HttpApi.Top
      const groups = Object.values(api.groups).map((group) => {
        const written = served.filter((entry) => entry.group === group.identifier)
        return groupLayer(
          api,
          group,
          written.map(({ makeHandlers }) => makeHandlers(backend)),
        )
      })
      return HttpApiBuilder.layer(api).pipe(
        Layer.provide(groups.reduce((all, group) => Layer.merge(all, group))),
        Layer.provide(missingMiddleware(api, yield* Effect.context<never>())),
      )
    }),
  ).pipe(Layer.provide(HttpApiMiddleware.layerSchemaErrorTransform(InputCheck, refuseInput)))
