import type { Plugin, Rolldown } from "vite"
import { PLACES } from "./chunk-groups.ts"
import { chunksHolding, IDENTITY_CLIENT, route, SHARE_PAGE, SHELL, withStaticImports } from "./first-screen-loading.ts"
import { BUDGETS_KB, checkBudgets, gzipKb, type MeasuredScreen } from "./size-budget.ts"

const APP = "app-shell/main.tsx"

interface Screen {
  readonly name: string
  readonly budgetKb: number
  /** The modules that load on demand before the screen can render. Entries and static imports are always counted. */
  readonly needs: ReadonlyArray<string>
}

const FIRST_SCREENS: ReadonlyArray<Screen> = [
  { name: "Login page", budgetKb: BUDGETS_KB.login, needs: [APP, route("login.tsx")] },
  { name: "Home", budgetKb: BUDGETS_KB.home, needs: [APP, SHELL, route("home.tsx")] },
  {
    name: "A thread opened directly",
    budgetKb: BUDGETS_KB.thread,
    needs: [APP, SHELL, route("threads/$threadId.tsx")],
  },
]

type Chunk = Rolldown.OutputChunk

const chunksLoadedFor = (chunks: ReadonlyArray<Chunk>, modules: ReadonlyArray<string>): ReadonlyArray<Chunk> => {
  const entries = chunks.filter(({ isEntry }) => isEntry)
  return withStaticImports(chunks, [...entries, ...modules.flatMap((module) => chunksHolding(chunks, module))])
}

const kbOf = (chunks: ReadonlyArray<Chunk>): number => chunks.reduce((total, { code }) => total + gzipKb(code), 0)

const measure = ({ name, budgetKb, needs }: Screen, chunks: ReadonlyArray<Chunk>): MeasuredScreen => {
  const needed = chunksLoadedFor(chunks, needs)
  const identity = chunksLoadedFor(chunks, [IDENTITY_CLIENT]).filter((chunk) => !needed.includes(chunk))
  const details = `${needed.length} files, and in a browser the identity client's ${kbOf(identity).toFixed(1)} kB`
  return { name, budgetKb, kb: kbOf(needed), details }
}

const SIGNED_IN_CODE = /\/src\/(?:app-shell\/(?:frame|sidebar)|web\/(?:threads|meetings|conversation))\//

/** Chunks are grouped by their importers, so a single import can make the share page load the whole signed-in app. */
const checkSharePageStandsAlone = (chunks: ReadonlyArray<Chunk>): void => {
  const always = chunksLoadedFor(chunks, [APP])
  const stray = chunksLoadedFor(chunks, [SHARE_PAGE])
    .flatMap((chunk) => (always.includes(chunk) ? [] : chunk.moduleIds))
    .find((id) => SIGNED_IN_CODE.test(id))
  if (stray) throw new Error(`The public share page loads the signed-in app's code: ${stray}`)
}

export const checkFirstScreenSizes = (): Plugin => ({
  name: "orvo-first-screen-size",
  writeBundle: (_options, bundle) => {
    const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
    for (const module of Object.values(PLACES).flat()) chunksHolding(chunks, module)
    checkBudgets(FIRST_SCREENS.map((screen) => measure(screen, chunks)))
    checkSharePageStandsAlone(chunks)
  },
})
