import type { Stream } from "effect"
import type { HttpClientResponse } from "effect/http"
import type { HttpApiEndpoint, HttpApiGroup } from "effect/http-api"
import type { SseControlFrame } from "../streams/event-stream.ts"
import type { ClientFailure } from "./failures.ts"

export type ApiGroup = HttpApiGroup.Constraint

type Endpoint<Group extends ApiGroup, Name extends keyof Group["endpoints"]> = Group["endpoints"][Name]

type Answer<E> = HttpApiEndpoint.Success<E>["Type"]

type AnyStream = Stream.Stream<unknown, unknown>

/** The group's endpoints that respond once. */
export type CallName<Group extends ApiGroup> = {
  [Name in keyof Group["endpoints"]]: Answer<Endpoint<Group, Name>> extends AnyStream ? never : Name
}[keyof Group["endpoints"]] &
  string

type Frame<E> = Answer<E> extends Stream.Stream<infer Frame, unknown> ? Frame : never

/** The group's streams whose frames are distinguished by `_tag`. */
export type StreamName<Group extends ApiGroup> = {
  [Name in Exclude<keyof Group["endpoints"], CallName<Group>>]: Frame<Endpoint<Group, Name>> extends {
    readonly _tag: string
  }
    ? Name
    : never
}[Exclude<keyof Group["endpoints"], CallName<Group>>] &
  string

/** Absent if the endpoint takes no such input, optional if an empty object would do. */
type Slot<Key extends string, Value> = [Value] extends [never]
  ? { readonly [K in Key]?: never }
  : {} extends Value
    ? { readonly [K in Key]?: Value }
    : { readonly [K in Key]: Value }

export type InputOf<Group extends ApiGroup, Name extends keyof Group["endpoints"]> = Slot<
  "path",
  HttpApiEndpoint.Params<Endpoint<Group, Name>>["Type"]
> &
  Slot<"urlParams", HttpApiEndpoint.Query<Endpoint<Group, Name>>["Type"]> &
  Slot<"payload", HttpApiEndpoint.Payload<Endpoint<Group, Name>>["Type"]> &
  Slot<"headers", HttpApiEndpoint.Headers<Endpoint<Group, Name>>["Type"]>

export type SuccessOf<
  Group extends ApiGroup,
  Name extends keyof Group["endpoints"],
  WithResponse extends boolean = false,
> = WithResponse extends true
  ? readonly [Answer<Endpoint<Group, Name>>, HttpClientResponse.HttpClientResponse]
  : Answer<Endpoint<Group, Name>>

export type FailureOf<Group extends ApiGroup, Name extends keyof Group["endpoints"]> =
  | HttpApiEndpoint.Errors<Endpoint<Group, Name>>
  | ClientFailure

export type EventOf<Group extends ApiGroup, Name extends keyof Group["endpoints"]> = Exclude<
  Frame<Endpoint<Group, Name>>,
  SseControlFrame
>

/** The last argument of an operation, which is optional when the endpoint needs no input. */
export type LastArgument<Input, Options = unknown> = {} extends Input
  ? [options?: Input & Options]
  : [options: Input & Options]
