import { parseDocument } from "yaml"

export type FrontMatterValue = string | ReadonlyMap<string, string>

/** Maps, which keep the fields in document order and are safe with a field named "__proto__". */
export interface FrontMatter {
  readonly fields: ReadonlyMap<string, FrontMatterValue>
  readonly body: string
}

const FENCED = /^---\n(?:([^]*?)\n)??---(?:\n\n?|$)/

/** Limits YAML aliases, because nested ones expand exponentially. */
const MAX_ALIASES = 20

const isText = (value: unknown) => typeof value === "string"

const isMapOf = (value: unknown, fits: (value: unknown) => boolean) =>
  value instanceof Map && [...value.values()].every(fits)

const readYaml = (source: string): unknown => {
  try {
    const document = parseDocument(source, { stringKeys: true })
    return document.errors.length > 0 ? null : document.toJS({ mapAsMap: true, maxAliasCount: MAX_ALIASES })
  } catch {
    // Too many aliases, or one without its anchor. The text is then shown unparsed.
    return null
  }
}

/** Null unless the text begins with a YAML mapping whose values are strings or mappings of strings. */
export const parseFrontMatter = (text: string): FrontMatter | null => {
  const normalized = text.replaceAll("\r\n", "\n")
  const fenced = FENCED.exec(normalized)
  if (!fenced) return null
  const fields = readYaml(fenced[1] ?? "")
  if (!isMapOf(fields, (value) => isText(value) || isMapOf(value, isText))) return null
  return { fields: fields as FrontMatter["fields"], body: normalized.slice(fenced[0].length) }
}
