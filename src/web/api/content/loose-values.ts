import { Predicate } from "effect"
import { parseHttpUrl } from "#contract/common/url.ts"

// For reading loosely typed JSON from other services.

export const isHttpUrl = (text: string): boolean => parseHttpUrl(text) !== null

export const isPlainObject: (value: unknown) => value is Readonly<Record<string, unknown>> = Predicate.isObject
