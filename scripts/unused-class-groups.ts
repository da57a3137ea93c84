import { globSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { getDefaultConfig } from "tailwind-merge"
import { type ESTree, parseSync, type Plugin, Visitor } from "vite"

const SOURCES = "{app-shell,design-system,overlay-renderer,web}/**/*.{ts,tsx}"
const TABLES = new Set(["classGroups", "conflictingClassGroups"])

/** A class group is defined by full class names, by prefixes with their values, or by predicates. */
const mayBeUsed = (definition: string | object, source: string): boolean => {
  if (typeof definition === "function") return true
  const names = typeof definition === "string" ? [definition] : Object.keys(definition)
  return names.some((name) => new RegExp(`[\\s"'\`:!]-?${name}(?![a-z])`).test(source))
}

/** The class groups of which `source` contains no class. Any matching word counts, even if it isn't used as a class. */
export const unusedClassGroups = (source: string): ReadonlySet<string> =>
  new Set(
    Object.entries<ReadonlyArray<string | object>>(getDefaultConfig().classGroups).flatMap(([group, definitions]) =>
      definitions.some((definition) => mayBeUsed(definition, source)) ? [] : group,
    ),
  )

const keyOf = (property: ESTree.ObjectPropertyKind): string => {
  if (property.type !== "Property") return ""
  const { key } = property
  return key.type === "Identifier" ? key.name : key.type === "Literal" ? String(key.value) : ""
}

/** Removes these groups from the tables in the code of `tailwind-merge`. */
export const withoutClassGroups = (code: string, groups: ReadonlySet<string>): string => {
  const dropped: Array<ESTree.Span> = []
  new Visitor({
    Property: (table) => {
      if (table.value.type === "ObjectExpression" && TABLES.has(keyOf(table as ESTree.ObjectProperty)))
        dropped.push(...table.value.properties.filter((group) => groups.has(keyOf(group))))
    },
  }).visit(parseSync("tailwind-merge.mjs", code).program)
  return dropped.reduceRight((rest, { start, end }) => rest.slice(0, start) + rest.slice(end).replace(/^,/, ""), code)
}

/**
 * Every first screen loads `tailwind-merge`, which has tables for all of Tailwind's utilities. Those for classes that
 * the sources don't use are removed here. Not for watch mode, because the sources are read only once.
 */
export const dropUnusedClassGroups = (): Plugin => ({
  name: "orvo-unused-class-groups",
  transform: {
    filter: { id: /\/tailwind-merge\/dist\/bundle-mjs\.mjs$/ },
    handler: (code) => {
      const cwd = join(import.meta.dirname, "../src")
      const source = globSync(SOURCES, { cwd }).map((file) => readFileSync(join(cwd, file), "utf8"))
      // Only the distinct words, because searching the full sources for every group would take seconds.
      const words = ` ${[...new Set(source.join(" ").split(/\s+/))].join(" ")}`
      return { code: withoutClassGroups(code, unusedClassGroups(words)), map: null }
    },
  },
})
