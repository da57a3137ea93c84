import { Cause, Duration, Effect, Exit, Predicate, Record } from "effect"
import type { HttpClient } from "effect/http"
import { type AsyncResult, Atom } from "effect/reactivity"
import { runInSession } from "#web/base/auth/user-session.ts"
import { endpointOf, makeEndpointSender, type RequestInput } from "./endpoint-sender.ts"
import type { ApiGroup, CallName, FailureOf, InputOf, LastArgument, SuccessOf } from "./endpoint-types.ts"
import { isOutcomeUnknown } from "./failures.ts"
import { type CacheOptions, cachedAtom, invalidateKeys, listKeys, type ReactivityKeys } from "./reactivity.ts"

export interface ResponseOption<WithResponse extends boolean> {
  /** Returns `[value, response]` instead of the value. */
  readonly withResponse?: WithResponse
}

export interface WriteOptions {
  /** The queries under these keys are reloaded when the call has succeeded, or may have: its answer was lost. */
  readonly reactivityKeys?: ReactivityKeys | undefined
}

/** Each operation takes the group's declaration, so a screen loads only the groups that it imports. */
export interface TypedClient<Served extends ApiGroup = ApiGroup> {
  /**
   * The endpoint's result as an atom. Equal arguments return the same atom, so views share one request and one result.
   */
  readonly query: <Group extends Served, Name extends CallName<Group>, WithResponse extends boolean = false>(
    group: Group,
    name: Name,
    ...options: LastArgument<InputOf<Group, Name>, CacheOptions & ResponseOption<WithResponse>>
  ) => Atom.Atom<AsyncResult.AsyncResult<SuccessOf<Group, Name, WithResponse>, FailureOf<Group, Name>>>

  /**
   * A function that sends one request per call and rejects with the failure. It isn't an atom, because an atom holds
   * one call at a time: a second write, or a view that unmounts, would abort the first.
   */
  readonly mutation: <Group extends Served, Name extends CallName<Group>, WithResponse extends boolean = false>(
    group: Group,
    name: Name,
    options?: ResponseOption<WithResponse>,
  ) => (...input: LastArgument<InputOf<Group, Name>, WriteOptions>) => Promise<SuccessOf<Group, Name, WithResponse>>

  /** One request as an Effect, to be combined, retried or given a time limit. */
  readonly call: <Group extends Served, Name extends CallName<Group>, WithResponse extends boolean = false>(
    group: Group,
    name: Name,
    ...options: LastArgument<InputOf<Group, Name>, WriteOptions & ResponseOption<WithResponse>>
  ) => Effect.Effect<SuccessOf<Group, Name, WithResponse>, FailureOf<Group, Name>>
}

type Options = RequestInput & CacheOptions & ResponseOption<boolean>

/** Makes equivalent options equal values, however they were written. */
const toQueryKey = (group: ApiGroup, name: string, options: Options) => ({
  group,
  name,
  request: {
    path: options.path,
    urlParams: Record.filter({ ...(options.urlParams as object) }, Predicate.isNotUndefined),
    payload: options.payload,
    headers: options.headers,
    withResponse: options.withResponse ?? false,
  },
  reactivityKeys: listKeys(options.reactivityKeys),
  rereadOnFocus: options.rereadOnFocus ?? false,
  timeToLive: options.timeToLive === undefined ? undefined : Duration.fromInputUnsafe(options.timeToLive),
})

/** Also after an interruption, such as by a time limit: the request may have arrived. */
const mayHaveSucceeded = (exit: Exit.Exit<unknown, unknown>): boolean =>
  Exit.isSuccess(exit) || Cause.hasInterrupts(exit.cause) || isOutcomeUnknown(Cause.squash(exit.cause))

export const makeTypedClient = <Served extends ApiGroup = ApiGroup>(
  httpClient: HttpClient.HttpClient,
): TypedClient<Served> => {
  const send = makeEndpointSender(httpClient)

  const call = (group: ApiGroup, name: string, options: Options = {}) =>
    send(endpointOf(group, name)!, options, options.withResponse ? "decoded-and-response" : "decoded-only").pipe(
      Effect.onExit((exit) =>
        Effect.sync(() => {
          if (options.reactivityKeys && mayHaveSucceeded(exit)) invalidateKeys(options.reactivityKeys)
        }),
      ),
    )

  const queries = Atom.family(({ group, name, request, ...cache }: ReturnType<typeof toQueryKey>) =>
    cachedAtom(call(group, name, request), cache),
  )

  return {
    call,
    query: (group: ApiGroup, name: string, options: Options = {}) => queries(toQueryKey(group, name, options)),
    mutation: (group: ApiGroup, name: string, options?: Options) => (input?: Options) =>
      runInSession(call(group, name, { ...input, ...options })),
  } as TypedClient<Served>
}
