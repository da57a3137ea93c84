import { Schema, SchemaAST } from "effect"
import { HttpApi, type HttpApiEndpoint, type HttpApiGroup, HttpApiSchema } from "effect/http-api"
import { VoiceAgentAuth } from "#web/api/server/voice/voice-internal-group.ts"
import { Authorization, ReinstatementAuthorization } from "#web/api/common/authorization.ts"
import { OrvoApi } from "./api.ts"

type ByStatus = ReadonlyMap<number, ReadonlyArray<Schema.Top>>

export interface DeclaredEndpoint {
  /** Group and endpoint, such as "threads.getThread". */
  readonly name: string
  readonly group: HttpApiGroup.Top
  readonly endpoint: HttpApiEndpoint.Top
  /** Empty for a stream. */
  readonly successes: ByStatus
  /** Includes the errors of its middleware. */
  readonly errors: ByStatus
}

export const declaredEndpoints = (): ReadonlyArray<DeclaredEndpoint> => {
  const all: Array<DeclaredEndpoint> = []
  HttpApi.reflect(OrvoApi, {
    onGroup: () => {},
    onEndpoint: ({ endpoint, errors, group, successes }) =>
      all.push({ name: `${group.identifier}.${endpoint.identifier}`, group, endpoint, successes, errors }),
  })
  return all
}

const callerOf = ({ middlewares }: HttpApiEndpoint.Top): string => {
  const keys = new Set<unknown>(middlewares)
  if (keys.has(Authorization) || keys.has(ReinstatementAuthorization)) return "bearer"
  return keys.has(VoiceAgentAuth) ? "agent" : "open"
}

const inputOf = ({ payload, query }: HttpApiEndpoint.Top): string =>
  [query && "query", payload.size > 0 && "body"].filter(Boolean).join(" and ") || "-"

/** The stream's framing, identified by the frame that ends such a stream. */
const framingOf = ({ success }: HttpApiEndpoint.Top): string => {
  const [stream] = success as ReadonlySet<HttpApiSchema.StreamSse<never, never>>
  const isEvent = Schema.is(stream!.events)
  if (isEvent({ event: "message", data: { _tag: "$done" } })) return "tags"
  return isEvent({ event: "message", data: { type: "done" } }) ? "envelopes" : "unknown frames"
}

const bodyOf = (status: number, schema: Schema.Top): string => {
  const { ast } = schema
  if (HttpApiSchema.isNoContent(ast)) return status === 200 ? " no body" : ""
  if (HttpApiSchema.getResponseEncodingSchema(schema)._tag === "Text") return " text"
  return SchemaAST.isObjects(ast) && ast.propertySignatures.length + ast.indexSignatures.length === 0 ? " {}" : ""
}

const entriesOf = (schemas: ByStatus) =>
  Array.from(schemas).flatMap(([status, all]) => all.map((schema) => ({ status, schema })))

const answerOf = ({ endpoint, successes }: DeclaredEndpoint): string =>
  entriesOf(successes)
    .map(({ schema, status }) => `${status}${bodyOf(status, schema)}`)
    .join(", ") || `stream of ${framingOf(endpoint)}`

const BEARER_ERRORS = new Set(["401 AccessEndedRefusal", "401 Unauthorized", "426 UpgradeRequired"])

const errorsOf = ({ endpoint, errors }: DeclaredEndpoint): string => {
  const all = entriesOf(errors).map(
    ({ schema, status }) =>
      `${status} ${SchemaAST.resolveIdentifier(SchemaAST.toType(schema.ast)) ?? "TaggedErrorBody"}`,
  )
  const own = all.filter((error) => callerOf(endpoint) !== "bearer" || !BEARER_ERRORS.has(error))
  return Array.from(new Set(own)).toSorted().join(", ") || "-"
}

/** The line that `published-endpoints.txt` should have for the declared endpoint. */
export const describeEndpoint = (declared: DeclaredEndpoint): string => {
  const { endpoint, name } = declared
  const address = `${endpoint.method} ${endpoint.path}`
  return [name, address, callerOf(endpoint), inputOf(endpoint), answerOf(declared), errorsOf(declared)].join(" | ")
}
