import { gzipSync } from "node:zlib"
import type { Plugin, Rolldown } from "vite"

const BUDGET_KB = 300

const IDENTITY_CLIENT = /@auth0\/auth0-spa-js/
const SIGNED_IN_HOME = [
  /root\/authenticated-shell\.tsx/,
  /routes\/home\.tsx/,
  /desktop\/calendar-imports\.tsx/,
  /@harnessio\//,
]
const DESKTOP_HOSTS = /desktop\/(page-hosts|signed-in-hosts|shell-relays)\.tsx/

/** What each first screen fetches on demand, beside the entry. Analytics comes later, and only where it is configured. */
const FIRST_SCREENS = {
  "login page": [/routes\/login\.tsx/, IDENTITY_CLIENT],
  "signed-in home, in a browser": [...SIGNED_IN_HOME, IDENTITY_CLIENT],
  "signed-in home, in the desktop app": [...SIGNED_IN_HOME, DESKTOP_HOSTS],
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

const describe = (screen: string, chunks: ReadonlyArray<Chunk>): string => {
  const files = chunks.map((chunk) => ({ kb: gzipSync(chunk.code).length / 1000, apiShare: apiShareOf(chunk) }))
  const kb = sum(files.map((file) => file.kb))
  const apiKb = sum(files.map((file) => file.kb * file.apiShare))
  const verdict = kb > BUDGET_KB ? "OVER" : "within"
  return (
    `First screen, ${screen}: ${Math.ceil(kb)} kB of compressed script, ${verdict} its budget of ${BUDGET_KB} kB; ` +
    `API declarations are about ${apiKb.toFixed(1)} kB (${((100 * apiKb) / kb).toFixed(1)} %).`
  )
}

export const printFirstScreenSize = (): Plugin => ({
  name: "orvo-first-screen-size",
  writeBundle: (_options, bundle) => {
    const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
    for (const [screen, onDemand] of Object.entries(FIRST_SCREENS)) {
      console.log(describe(screen, chunksLoadedFor(chunks, onDemand)))
    }
  },
})
