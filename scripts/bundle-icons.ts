import { readFileSync } from "node:fs"
import { createRequire } from "node:module"
import { join } from "node:path"
import { normalizePath, type Plugin } from "vite"
import { BRAND_ICONS } from "../src/design-system/icons/brand-icons.ts"
import type { IconRecord } from "../src/design-system/icons/icon-registry.ts"

interface IconSet {
  readonly width: number
  readonly height: number
  readonly icons: Readonly<Record<string, Pick<IconRecord, "body"> & Partial<IconRecord>>>
  readonly aliases?: Readonly<Record<string, { readonly parent: string }>>
}

const REGISTRY = normalizePath(join(import.meta.dirname, "../src/design-system/icons/icon-registry.ts"))
const INSTALLED_SETS = ["ph", "logos", "simple-icons"]
const COLLECTIONS = new Set([...INSTALLED_SETS, ...Object.keys(BRAND_ICONS).map((name) => name.split(":")[0])])
const ICON_NAME = new RegExp(`(["'\`])((?:${[...COLLECTIONS].join("|")}):[a-z0-9-]+)\\1`, "g")

const iconSets = new Map<string, IconSet>()
const readIconSet = (prefix: string): IconSet => {
  if (!iconSets.has(prefix)) {
    const path = createRequire(import.meta.url).resolve(`@iconify-json/${prefix}/icons.json`)
    iconSets.set(prefix, JSON.parse(readFileSync(path, "utf8")) as IconSet)
  }
  return iconSets.get(prefix)!
}

/** The icon sets from which this process has bundled icons. */
export const bundledIconSets = (): ReadonlyArray<string> => [...iconSets.keys()]

const installedIcon = (fullName: string): IconRecord | undefined => {
  const [prefix = "", name = ""] = fullName.split(":")
  if (!INSTALLED_SETS.includes(prefix)) return undefined
  const { icons, aliases, width, height } = readIconSet(prefix)
  const icon = icons[aliases?.[name]?.parent ?? name]
  return icon && { width: icon.width ?? width, height: icon.height ?? height, body: icon.body }
}

const letterTile = (letter: string): IconRecord => ({
  width: 24,
  height: 24,
  body:
    '<rect width="24" height="24" rx="6" fill="currentColor" opacity=".16"/>' +
    '<text x="12" y="17.4" text-anchor="middle" font-size="15" font-weight="600" fill="currentColor" ' +
    `style="user-select:none">${letter}</text>`,
})

const drawingOf = (name: string): IconRecord | undefined => {
  const brand = BRAND_ICONS[name] ?? { from: name }
  if ("letter" in brand) return letterTile(brand.letter)
  const icon = installedIcon(brand.from)
  if (!icon || !brand.color) return icon
  return { ...icon, body: `<g color="${brand.color}" fill="currentColor">${icon.body}</g>` }
}

const registrationOf = (name: string, file: string): string => {
  const drawing = drawingOf(name)
  if (!drawing) throw new Error(`${file} names the icon "${name}", which isn't in its collection.`)
  return `__addIcon("${name}", ${JSON.stringify(drawing)});`
}

/** Appends the drawings of the icons that the code names. They go at the end, so that line numbers stay the same. */
export const withIcons = (code: string, file: string): string => {
  const names = new Set(Array.from(code.matchAll(ICON_NAME), (match) => match[2]!))
  if (names.size === 0) return code
  const registrations = [...names].map((name) => registrationOf(name, file))
  return [code, `import { addIcon as __addIcon } from ${JSON.stringify(REGISTRY)};`, ...registrations].join("\n")
}

/**
 * Bundles each module with the icons that it names in full, such as "ph:…" or "logos:…". So there is no list to
 * maintain, a misspelt name fails the build, and an icon loads with the screen that shows it.
 */
export const bundleIcons = (): Plugin => ({
  name: "orvo-bundle-icons",
  transform: {
    filter: {
      id: {
        include: /\/src\/.+\.tsx?(\?|$)/,
        exclude: [/\/node_modules\//, /\/src\/(local|testing)\//, /\.(test|fixture)\.tsx?$/],
      },
      code: [...COLLECTIONS].map((collection) => `${collection}:`),
    },
    handler: (code, id) => ({ code: withIcons(code, id), map: null }),
  },
})
