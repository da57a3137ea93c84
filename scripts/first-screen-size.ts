import { gzipSync } from "node:zlib"
import type { Plugin, Rolldown } from "vite"

const BUDGET_KB = 300

const IDENTITY_CLIENT = /@auth0\/auth0-spa-js/
const SIGNED_IN_HOME = [/root\/authenticated-shell\.tsx/, /routes\/home\.tsx/]
const SIGNED_IN_HELPERS = [/desktop\/calendar-imports\.tsx/, /@harnessio\//]
const DESKTOP_HOSTS = /desktop\/(page-hosts|signed-in-hosts|shell-relays)\.tsx/

interface Screen {
  /** Fetched on demand, beside the entry, before the screen can be drawn. */
  readonly needs: ReadonlyArray<RegExp>
  /** Fetched as well, but the screen doesn't wait for it. Analytics isn't counted: it loads only where configured. */
  readonly behind: ReadonlyArray<RegExp>
}

const FIRST_SCREENS: Readonly<Record<string, Screen>> = {
  "login page": { needs: [/routes\/login\.tsx/, IDENTITY_CLIENT], behind: [] },
  "signed-in home, in a browser": { needs: [...SIGNED_IN_HOME, IDENTITY_CLIENT], behind: SIGNED_IN_HELPERS },
  "signed-in home, in the desktop app": { needs: SIGNED_IN_HOME, behind: [...SIGNED_IN_HELPERS, DESKTOP_HOSTS] },
}

/** The backend's records and endpoints, without the clients that use them. */
const API_DECLARATION = /src\/web\/api\/(?!client\/|streams\/)/

type Chunk = Rolldown.OutputChunk

const chunksLoadedFor = (chunks: ReadonlyArray<Chunk>, onDemand: ReadonlyArray<RegExp>): ReadonlyArray<Chunk> => {
  const isAskedFor = (id: string) => onDemand.some((module) => module.test(id))
  const needed = new Set(chunks.filter(({ isEntry, moduleIds }) => isEntry || moduleIds.some(isAskedFor)))
  // A set's loop also visits what is added on the way.
  for (const { imports } of needed) for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return [...needed]
}

const sum = (values: ReadonlyArray<number>): number => values.reduce((total, value) => total + value, 0)

/** An estimate: a file is compressed as a whole, so its modules get their share of it by their length. */
const apiShareOf = ({ modules }: Chunk): number => {
  const lengthOf = (ids: ReadonlyArray<string>) => sum(ids.map((id) => modules[id]!.renderedLength))
  const ids = Object.keys(modules)
  return lengthOf(ids.filter((id) => API_DECLARATION.test(id))) / (lengthOf(ids) || 1)
}

const kbOf = ({ code }: Chunk): number => gzipSync(code).length / 1000

const describe = (name: string, { behind, needs }: Screen, chunks: ReadonlyArray<Chunk>): string => {
  const needed = chunksLoadedFor(chunks, needs)
  const kb = sum(needed.map(kbOf))
  const apiKb = sum(needed.map((chunk) => kbOf(chunk) * apiShareOf(chunk)))
  const later = chunksLoadedFor(chunks, behind).filter((chunk) => !needed.includes(chunk))
  return (
    `First screen, ${name}: ${Math.ceil(kb)} kB of script (gzip), ${kb > BUDGET_KB ? "OVER" : "within"} ` +
    `its budget of ${BUDGET_KB} kB, about ${apiKb.toFixed(1)} kB of it API declarations` +
    (later.length > 0 ? `; ${Math.ceil(sum(later.map(kbOf)))} kB follow without holding it up.` : ".")
  )
}

export const printFirstScreenSize = (): Plugin => ({
  name: "orvo-first-screen-size",
  writeBundle: (_options, bundle) => {
    const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
    for (const [name, screen] of Object.entries(FIRST_SCREENS)) console.log(describe(name, screen, chunks))
  },
})
