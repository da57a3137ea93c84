import { Result } from "effect"
import { parseDocument, visit } from "yaml"

export interface FrontMatter {
  /** A map, so that the keys keep their order and `__proto__` is an ordinary key. */
  readonly fields: ReadonlyMap<string, unknown>
  readonly body: string
}

export const MISSING_FRONT_MATTER_MESSAGE =
  "The document must start with frontmatter: a name and a description between two lines of three hyphens."
export const INVALID_YAML_MESSAGE = "The frontmatter is not valid YAML."
export const NO_NAME_MESSAGE = "The frontmatter has no string `name`."
export const NO_BODY_MESSAGE = "The document has no body after the frontmatter."

const BLOCK_PATTERN = /^(?:[ \t]*\n)*---[ \t]*\n([\s\S]*?)\n---[ \t]*(?:\n|$)/
const ALIASES_MAX = 100

/** The library's own check for repeated keys and its lookup of aliases are quadratic: seconds on a hostile file. */
const parseYaml = (source: string): unknown => {
  const document = parseDocument(source, { prettyErrors: false, stringKeys: true, uniqueKeys: false })
  if (document.errors.length > 0) throw document.errors[0]
  let aliases = 0
  visit(document, {
    Alias: () => {
      if (++aliases > ALIASES_MAX) throw new RangeError("Too many aliases")
    },
    Map: (_key, { items }) => {
      if (new Set(items.map(({ key }) => String(key))).size < items.length) throw new SyntaxError("Repeated key")
    },
  })
  return document.toJS({ mapAsMap: true, maxAliasCount: ALIASES_MAX })
}

/** Splits a skill document into its YAML mapping and its body. Fails with a message for the user. */
export const readFrontMatter = (text: string): Result.Result<FrontMatter, string> => {
  const normalised = text.replace(/^\uFEFF/, "").replaceAll(/\r\n?/g, "\n")
  const block = BLOCK_PATTERN.exec(normalised)
  if (!block) return Result.fail(MISSING_FRONT_MATTER_MESSAGE)
  return Result.flatMap(Result.try({ try: () => parseYaml(block[1]!), catch: () => INVALID_YAML_MESSAGE }), (fields) =>
    fields instanceof Map
      ? Result.succeed({ fields, body: normalised.slice(block[0].length) })
      : Result.fail(MISSING_FRONT_MATTER_MESSAGE),
  )
}
