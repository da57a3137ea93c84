import { Schema } from "effect"
import { textUpTo } from "#contract/common/field-kinds.ts"

/** A path parameter that isn't a UUID. An empty value or a dot segment would send the request to another route. */
export const PathText = Schema.NonEmptyString.check(
  Schema.makeFilter((text) => (text !== "." && text !== "..") || "must not be a dot segment"),
)

export const isNotBlank = Schema.makeFilter<string>((text) => text.trim() !== "" || "must not be blank")

export const hasNoNul = Schema.makeFilter<string>((text) => !text.includes("\0") || "must not contain a NUL character")

/**
 * An id or a question from outside the backend. It isn't blank, and has no NUL character, which the backend's store
 * can't hold.
 */
export const FilledText = Schema.String.check(isNotBlank, hasNoNul)

export const wholeNumberFrom = (minimum: number) => Schema.Int.check(Schema.isGreaterThanOrEqualTo(minimum))

export const wholeNumberBetween = (minimum: number, maximum: number) =>
  Schema.Int.check(Schema.isBetween({ minimum, maximum }))

export const listUpTo = <Item extends Schema.Top>(limit: number, item: Item) =>
  Schema.Array(item).check(Schema.isMaxLength(limit))

export const base64UrlTextUpTo = (limit: number) => textUpTo(limit).check(Schema.isPattern(/^[\w-]*$/))
