import { Option, Schema, SchemaGetter } from "effect"

/**
 * A list in an answer of the backend. A desktop app may be older than the backend, so an item that it can't read is left
 * out and logged: the rest of the list stays.
 */
export const readableItems = <A, I>(item: Schema.Codec<A, I>) => {
  const codec = Schema.toCodecJson(item)
  const [decode, encode] = [Schema.decodeUnknownOption(codec), Schema.encodeSync(codec)]
  return Schema.Array(Schema.Json).pipe(
    Schema.decodeTo(Schema.Array(Schema.toType(item)), {
      decode: SchemaGetter.transform((list: ReadonlyArray<Schema.Json>) =>
        list.flatMap((value) => {
          const read = decode(value)
          if (Option.isNone(read)) console.warn("An item of the backend's list couldn't be read and is left out")
          return Option.toArray(read)
        }),
      ),
      encode: SchemaGetter.transform((items: ReadonlyArray<A>) => items.map((value) => encode(value))),
    }),
  )
}
