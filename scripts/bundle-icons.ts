import { readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { join } from "node:path"
import { normalizePath, type Plugin } from "vite"

interface IconSet {
  readonly width: number
  readonly height: number
  readonly icons: Readonly<Record<string, { readonly body: string }>>
  readonly aliases: Readonly<Record<string, { readonly parent: string }>>
}

const REGISTRY = normalizePath(join(import.meta.dirname, "../src/design-system/icons/icon-registry.ts"))
const ICON_NAME = /(["'`])ph:([a-z0-9-]+)\1/g

let iconSet: IconSet | undefined
const readIconSet = (): IconSet =>
  (iconSet ??= JSON.parse(
    readFileSync(createRequire(import.meta.url).resolve("@iconify-json/ph/icons.json"), "utf8"),
  ) as IconSet)

const registrationOf = (name: string, file: string): string => {
  const { icons, aliases, width, height } = readIconSet()
  const body = icons[aliases[name]?.parent ?? name]?.body
  if (body === undefined) throw new Error(`${file} names the icon "ph:${name}", which the icon set does not have.`)
  return `__addIcon("ph:${name}", ${JSON.stringify({ width, height, body })});`
}

/** The code, followed by the drawings of the icons that it names. They go at the end, so that no line moves. */
export const withIcons = (code: string, file: string): string => {
  const names = new Set(Array.from(code.matchAll(ICON_NAME), (match) => match[2]!))
  if (names.size === 0) return code
  const registrations = [...names].map((name) => registrationOf(name, file))
  return [code, `import { addIcon as __addIcon } from ${JSON.stringify(REGISTRY)};`, ...registrations].join("\n")
}

/**
 * Gives every file the icons that it names in full, as "ph:…". So nobody keeps a list, a misspelt name fails the build,
 * and an icon arrives with the screen that draws it instead of weighing on the first one.
 */
export const bundleIcons = (): Plugin => ({
  name: "orvo-bundle-icons",
  transform: {
    filter: {
      id: {
        include: /\/src\/.+\.tsx?(\?|$)/,
        exclude: [/\/node_modules\//, /\/src\/(local|testing)\//, /\.(test|fixture)\.tsx?$/],
      },
      code: "ph:",
    },
    handler: (code, id) => ({ code: withIcons(code, id), map: null }),
  },
})
