import type { Plugin, Rolldown } from "vite"
import { BUDGETS_KB, enforceBudgets, gzipKb, type MeasuredScreen } from "./size-budget.ts"

// Modules are named by a part of their path.
const APP = "app-shell/main.tsx"
const SHELL = "app-shell/root/authenticated-shell.tsx"
const IDENTITY_CLIENT = "@auth0/auth0-spa-js"
const route = (file: string) => `app-shell/routes/${file}?tsr-split=component`

interface Screen {
  readonly name: string
  readonly budgetKb: number
  /** What is fetched on demand before the screen can be drawn. The entry and all static imports count by themselves. */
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

/** A module that has moved must fail the build: left out silently, it would make its screen look smaller. */
const chunksHolding = (chunks: ReadonlyArray<Chunk>, module: string): ReadonlyArray<Chunk> => {
  const holders = chunks.filter(({ moduleIds }) => moduleIds.some((id) => id.includes(module)))
  if (holders.length === 0) throw new Error(`No module matches ${module}. Update scripts/first-screen-size.ts.`)
  return holders
}

const chunksLoadedFor = (chunks: ReadonlyArray<Chunk>, modules: ReadonlyArray<string>): ReadonlyArray<Chunk> => {
  const entries = chunks.filter(({ isEntry }) => isEntry)
  const needed = new Set([...entries, ...modules.flatMap((module) => chunksHolding(chunks, module))])
  // A set's loop also visits what is added on the way.
  for (const { imports } of needed) for (const chunk of chunks) if (imports.includes(chunk.fileName)) needed.add(chunk)
  return [...needed]
}

const kbOf = (chunks: ReadonlyArray<Chunk>): number => chunks.reduce((total, { code }) => total + gzipKb(code), 0)

const measure = ({ name, budgetKb, needs }: Screen, chunks: ReadonlyArray<Chunk>): MeasuredScreen => {
  const needed = chunksLoadedFor(chunks, needs)
  const identity = chunksLoadedFor(chunks, [IDENTITY_CLIENT]).filter((chunk) => !needed.includes(chunk))
  const details = `${needed.length} files, and in a browser the identity client's ${kbOf(identity).toFixed(1)} kB`
  return { name, budgetKb, kb: kbOf(needed), details }
}

export const checkFirstScreenSizes = (): Plugin => ({
  name: "orvo-first-screen-size",
  writeBundle: (_options, bundle) => {
    const chunks = Object.values(bundle).filter((file) => file.type === "chunk")
    enforceBudgets(FIRST_SCREENS.map((screen) => measure(screen, chunks)))
  },
})
