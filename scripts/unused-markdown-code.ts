import type { Plugin } from "vite"

interface Cut {
  /** Relative to `node_modules`. */
  readonly file: string
  readonly from: RegExp
  readonly to: string
}

/** Each cut removes the last reference to some code, which the bundler then drops. */
const CUTS: ReadonlyArray<Cut> = [
  // The plugin also registers a Markdown writer, and nothing here writes Markdown from a syntax tree.
  { file: "remark-gfm/lib/index.js", from: /toMarkdownExtensions\.push\(gfmToMarkdown\(settings\)\)/, to: "" },
  // The sanitiser removes all SVG elements and style attributes.
  { file: "property-information/index.js", from: /export const svg = merge\(.*\)/, to: "export const svg = html" },
  { file: "hast-util-to-jsx-runtime/lib/index.js", from: /parseStyle\(state, String\(value\)\)/, to: "{}" },
  // A polyfill that no browser in the build's target needs.
  { file: "@ungap/structured-clone/esm/index.js", from: /export default .*/s, to: "export default structuredClone" },
]

/** Removes the parts of the Markdown libraries that rendering never uses, to make a thread's first screen smaller. */
export const dropUnusedMarkdownCode = (): Plugin => ({
  name: "orvo-unused-markdown-code",
  transform: {
    filter: { id: CUTS.map(({ file }) => `**/node_modules/${file}`) },
    handler: (code, id) => {
      const { file, from, to } = CUTS.find((cut) => id.endsWith(cut.file))!
      if (!from.test(code)) throw new Error(`${file} has changed. Update scripts/unused-markdown-code.ts.`)
      return { code: code.replace(from, to), map: null }
    },
  },
})
