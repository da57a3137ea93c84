import { Effect, Option, Result, Schema } from "effect"
import type { FileSystem, WriteOptions } from "../../platform/file-system.ts"

export interface StoreErrorContext {
  readonly op: "read" | "encode" | "write"
  readonly cause: { readonly message: string }
}

export interface JsonFileStore<A, E> {
  /** None when the file is missing or damaged. */
  readonly read: Effect.Effect<Option.Option<A>, E>
  readonly write: (record: A) => Effect.Effect<void, E>
}

export interface StoreFile<E> {
  readonly fs: FileSystem
  readonly path: string
  readonly mapError: (context: StoreErrorContext) => E
}

export const readStoreText = <E>({ fs, mapError, path }: StoreFile<E>): Effect.Effect<Option.Option<string>, E> =>
  Effect.suspend(() => fs.readFile(path)).pipe(Effect.mapError((cause) => mapError({ op: "read", cause })))

export const makeStoreWriter = <A, E>(
  { fs, mapError, path }: StoreFile<E>,
  schema: Schema.Codec<A, unknown>,
  options?: WriteOptions,
): JsonFileStore<A, E>["write"] => {
  const encode = Schema.encodeResult(Schema.fromJsonString(schema))
  return (record) =>
    Effect.suspend(() =>
      Result.match(encode(record), {
        onFailure: (cause) => Effect.fail(mapError({ op: "encode", cause })),
        onSuccess: (text) =>
          Effect.mapError(fs.writeFile(path, text, options), (cause) => mapError({ op: "write", cause })),
      }),
    )
}

export interface JsonFileStoreOptions<A, E> extends StoreFile<E> {
  readonly schema: Schema.Codec<A, unknown>
  readonly corruptFileLogLabel: string
}

/** One record in one file. A damaged file reads as absent and stays until the next write. */
export const makeJsonFileStore = <A, E>(options: JsonFileStoreOptions<A, E>): JsonFileStore<A, E> => {
  const decode = Schema.decodeResult(Schema.fromJsonString(options.schema))
  return {
    read: Effect.gen(function* () {
      const text = yield* readStoreText(options)
      if (Option.isNone(text)) return Option.none()
      const record = decode(text.value)
      if (Result.isSuccess(record)) return Option.some(record.success)
      yield* Effect.logWarning(options.corruptFileLogLabel).pipe(Effect.annotateLogs({ error: record.failure.message }))
      return Option.none()
    }),
    write: makeStoreWriter(options, options.schema),
  }
}
