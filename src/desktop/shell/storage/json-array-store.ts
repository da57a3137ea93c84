import { Effect, Option, Schema } from "effect"
import type { FileSystemError } from "../../platform/file-system.ts"
import { type JsonFileStore, makeStoreWriter, readStoreText, type StoreFile } from "./json-file-store.ts"

export type JsonArrayStore<A, E = FileSystemError> = JsonFileStore<ReadonlyArray<A>, E>

export interface JsonArrayStoreOptions<A, E> extends StoreFile<E> {
  readonly itemSchema: Schema.Codec<A, unknown>
  readonly corruptEntryLogLabel: string
  readonly mode?: number
}

const decodeAnyArray = Schema.decodeOption(Schema.fromJsonString(Schema.Array(Schema.Unknown)))

/** A list in one file. Entries are decoded separately, so that a corrupt one doesn't cost the others. */
export const makeJsonArrayStore = <A, E>(options: JsonArrayStoreOptions<A, E>): JsonArrayStore<A, E> => {
  const { corruptEntryLogLabel: label, itemSchema, mode } = options
  const decodeItem = Schema.decodeUnknownOption(itemSchema)
  return {
    read: Effect.gen(function* () {
      const text = yield* readStoreText(options)
      if (Option.isNone(text)) return Option.none()
      const elements = decodeAnyArray(text.value)
      if (Option.isNone(elements)) {
        yield* Effect.logWarning(`${label}: file is not a valid JSON array`)
        return Option.none()
      }
      const kept = elements.value.flatMap((element) => Option.toArray(decodeItem(element)))
      const dropped = elements.value.length - kept.length
      if (dropped > 0) {
        const entries = dropped === 1 ? "entry" : "entries"
        yield* Effect.logWarning(`${label}: discarded ${dropped} corrupt ${entries}, kept ${kept.length}`)
      }
      return Option.some(kept)
    }),
    write: makeStoreWriter(options, Schema.Array(itemSchema), mode === undefined ? undefined : { mode }),
  }
}
