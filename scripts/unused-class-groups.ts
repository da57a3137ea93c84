import { globSync, readFileSync } from "node:fs"
import { join } from "node:path"
import { getDefaultConfig } from "tailwind-merge"
import { type ESTree, parseSync, type Plugin, Visitor } from "vite"

const SOURCES = "{app-shell,design-system,overlay-renderer,web}/**/*.{ts,tsx}"
const TABLES = new Set(["classGroups", "conflictingClassGroups"])

/** A group is defined by whole class names, by prefixes with their values, and by predicates. */
const mayBeUsed = (definition: string | object, source: string): boolean => {
  if (typeof definition === "function") return true
  const names = typeof definition === "string" ? [definition] : Object.keys(definition)
  return names.some((name) => new RegExp(`[\\s"'\`:!]-?${name}(?![a-z])`).test(source))
}

/** The groups of which `source` names no class. A word that only looks like a class keeps its group. */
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

/** The code of `tailwind-merge` without these groups in its tables. */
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
 * `tailwind-merge` describes every utility of Tailwind, and every first screen loads it. Tailwind generates only the
 * classes that the sources name, so the other groups can go. Not for watch mode: the sources are read once.
 */
export const dropUnusedClassGroups = (): Plugin => ({
  name: "orvo-unused-class-groups",
  transform: {
    filter: { id: /\/tailwind-merge\/dist\/bundle-mjs\.mjs$/ },
    handler: (code) => {
      const cwd = join(import.meta.dirname, "../src")
      const source = globSync(SOURCES, { cwd }).map((file) => readFileSync(join(cwd, file), "utf8"))
      // Each word once: searching all the sources for every group would take seconds.
      const words = ` ${[...new Set(source.join(" ").split(/\s+/))].join(" ")}`
      return { code: withoutClassGroups(code, unusedClassGroups(words)), map: null }
    },
  },
})
