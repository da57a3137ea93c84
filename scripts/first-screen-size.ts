import { gzipSync } from "node:zlib"
import type { Plugin, Rolldown } from "vite"

const BUDGET_KB = 300

/** What a new visitor's browser runs before the login page shows: the entry, that page and the identity client. */
const FIRST_SCREEN_MODULE = /routes\/login\.tsx|@auth0\/auth0-spa-js/

const firstScreenKb = (bundle: Rolldown.OutputBundle): number => {
  const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
  const needed = new Set(
    chunks.filter(({ isEntry, moduleIds }) => isEntry || moduleIds.some((id) => FIRST_SCREEN_MODULE.test(id))),
  )
  // A set's loop also visits what is added on the way.
  for (const { imports } of needed) for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return Math.ceil([...needed].reduce((bytes, { code }) => bytes + gzipSync(code).length, 0) / 1000)
}

export const printFirstScreenSize = (): Plugin => ({
  name: "orvo-first-screen-size",
  writeBundle: (_options, bundle) => {
    const kb = firstScreenKb(bundle)
    const verdict = kb > BUDGET_KB ? "OVER its budget of" : "within its budget of"
    console.log(`The first screen loads ${kb} kB of compressed script, ${verdict} ${BUDGET_KB} kB.`)
  },
})
