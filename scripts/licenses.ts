import { globSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import type { Plugin } from "vite"

/** Writes the license texts of what the builds have bundled. Electron brings the texts for itself and for Chromium. */

const ROOT = join(import.meta.dirname, "..")
const LICENSES_FOLDER = join(ROOT, "build/licenses")
/** On Windows the file lies beside the program, where Electron's license files lie, too. */
export const WINDOWS_LICENSES = "LICENSES.orvo.txt"
/** On macOS, "About Orvo" shows the file with this name. */
export const MAC_LICENSES = "Credits.rtf"

const PACKAGE_FOLDER = /^\0?(.+\/node_modules\/(?:@[^/]+\/)?[^/]+)/

/** The folders of the packages whose code is in a build of this process. */
const bundledFolders = new Set<string>()

export const noteBundledPackages = (): Plugin => ({
  name: "orvo-bundled-packages",
  generateBundle: (_options, bundle) => {
    for (const output of Object.values(bundle)) {
      for (const id of output.type === "chunk" ? output.moduleIds : []) {
        const folder = PACKAGE_FOLDER.exec(id)?.[1]
        if (folder) bundledFolders.add(folder)
      }
    }
  },
})

interface Descriptor {
  readonly name: string
  readonly version: string
  readonly license: string
  readonly author?: string | { readonly name: string }
}

const readJson = (path: string) => JSON.parse(readFileSync(path, "utf8"))

/** The bundler doesn't say which packages a style sheet imports. */
const styledFolders = (): ReadonlyArray<string> => {
  const { dependencies, devDependencies } = readJson(join(ROOT, "package.json"))
  const styles = globSync("src/**/*.css", { cwd: ROOT }).map((path) => readFileSync(join(ROOT, path), "utf8"))
  return Object.keys({ ...dependencies, ...devDependencies })
    .filter((name) => styles.some((style) => style.includes(`"${name}"`) || style.includes(`"${name}/`)))
    .map((name) => join(ROOT, "node_modules", name))
}

const mitLicense = (holder: string): string => `MIT License

Copyright (c) ${holder}

Permission is hereby granted, free of charge, to any person obtaining a copy of this software and associated documentation files (the "Software"), to deal in the Software without restriction, including without limitation the rights to use, copy, modify, merge, publish, distribute, sublicense, and/or sell copies of the Software, and to permit persons to whom the Software is furnished to do so, subject to the following conditions:

The above copyright notice and this permission notice shall be included in all copies or substantial portions of the Software.

THE SOFTWARE IS PROVIDED "AS IS", WITHOUT WARRANTY OF ANY KIND, EXPRESS OR IMPLIED, INCLUDING BUT NOT LIMITED TO THE WARRANTIES OF MERCHANTABILITY, FITNESS FOR A PARTICULAR PURPOSE AND NONINFRINGEMENT. IN NO EVENT SHALL THE AUTHORS OR COPYRIGHT HOLDERS BE LIABLE FOR ANY CLAIM, DAMAGES OR OTHER LIABILITY, WHETHER IN AN ACTION OF CONTRACT, TORT OR OTHERWISE, ARISING FROM, OUT OF OR IN CONNECTION WITH THE SOFTWARE OR THE USE OR OTHER DEALINGS IN THE SOFTWARE.`

/** Some packages only name their license. An icon set's author is in a file of its own. */
const namedLicense = (folder: string, { license, name, ...descriptor }: Descriptor): string => {
  const { author }: Partial<Descriptor> = name.startsWith("@iconify-json/")
    ? readJson(join(folder, "info.json"))
    : descriptor
  const holder = (typeof author === "string" ? author : author?.name) ?? `the authors of ${name}`
  if (license === "MIT") return mitLicense(holder)
  if (license === "CC0-1.0") return `CC0 1.0 Universal: ${holder} has dedicated this work to the public domain.`
  throw new Error(`The package ${name} is bundled, but has no file with the text of its license (${license}).`)
}

/** The licenses by their text, each with the packages under it: many packages share one. */
const licensesOf = (folders: ReadonlyArray<string>): string => {
  const packages = new Map<string, Set<string>>()
  for (const folder of folders.toSorted()) {
    const descriptor: Descriptor = readJson(join(folder, "package.json"))
    const texts = readdirSync(folder)
      .filter((name) => /^(licen[cs]e|copying|notice)(\.|$)/i.test(name))
      .map((name) => readFileSync(join(folder, name), "utf8").replaceAll("\r\n", "\n").trim())
    const text = texts.length > 0 ? texts.join("\n\n") : namedLicense(folder, descriptor)
    packages.set(text, (packages.get(text) ?? new Set()).add(`${descriptor.name} ${descriptor.version}`))
  }
  return Array.from(packages, ([text, names]) => `${[...names].join(", ")}\n\n${text}\n`).join(
    `\n${"-".repeat(80)}\n\n`,
  )
}

const asRichText = (text: string): string => {
  const escaped = text
    .replaceAll(/[\\{}]/g, "\\$&")
    .replaceAll("\n", "\\line\n")
    .replaceAll(/[^\0-\x7f]/g, (character) => `\\u${(character.charCodeAt(0) << 16) >> 16}?`)
  return `{\\rtf1\\ansi\\deff0{\\fonttbl{\\f0 Helvetica;}}\\f0\\fs20\n${escaped}}`
}

export const writeLicenses = (iconSets: ReadonlyArray<string>): void => {
  const iconFolders = iconSets.map((name) => join(ROOT, "node_modules/@iconify-json", name))
  const licenses = licensesOf([...new Set([...bundledFolders, ...styledFolders(), ...iconFolders])])
  const text = `Orvo contains these libraries, fonts and icons.\n\n${licenses}`
  mkdirSync(LICENSES_FOLDER, { recursive: true })
  writeFileSync(join(LICENSES_FOLDER, WINDOWS_LICENSES), text.replaceAll("\n", "\r\n"))
  writeFileSync(join(LICENSES_FOLDER, MAC_LICENSES), asRichText(text))
}
