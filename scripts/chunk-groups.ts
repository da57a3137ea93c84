import type { Rolldown } from "vite"
import { route, SHARE_PAGE, SHELL } from "./first-screen-loading.ts"

/** Whether the module named by `root` imports this one statically, directly or through others. */
const isImportedBy = (root: string, id: string, graph: Rolldown.ChunkingContext): boolean => {
  const importers = new Set([id])
  // A set's loop also visits what is added on the way.
  for (const importer of importers) {
    if (importer.includes(root)) return true
    for (const next of graph.getModuleInfo(importer)?.importers ?? []) importers.add(next)
  }
  return false
}

const group = (name: string, holds: (isUsedBy: (root: string) => boolean) => boolean): Rolldown.CodeSplittingGroup => ({
  debugName: name,
  name: (id, graph) => (holds((root) => isImportedBy(root, id, graph)) ? name : null),
})

/**
 * By default every set of importers gets a file of its own, so each new screen would split what the shell shares with
 * it into more tiny files, which compress badly. A module goes to the first group that it fits.
 */
export const CHUNK_GROUPS: Array<Rolldown.CodeSplittingGroup> = [
  { ...group("boot-shared", (isUsedBy) => isUsedBy("app-shell/boot.ts")), minShareCount: 2 },
  { ...group("app", (isUsedBy) => isUsedBy("app-shell/main.tsx")), tags: ["$initial"] },
  { ...group("login-shared", (isUsedBy) => isUsedBy(SHELL) && isUsedBy(route("login.tsx"))), test: /[\\/]src[\\/]/ },
  { ...group("share-shared", (isUsedBy) => isUsedBy(SHELL) && isUsedBy(SHARE_PAGE)), test: /[\\/]src[\\/]/ },
  { ...group("shell-shared", (isUsedBy) => isUsedBy(SHELL)), test: /[\\/]src[\\/]/, minShareCount: 2 },
  {
    ...group(
      "screens-shared",
      (isUsedBy) => [route("home.tsx"), route("threads/$threadId.tsx")].every(isUsedBy) && !isUsedBy(SHARE_PAGE),
    ),
    test: /[\\/]src[\\/]/,
  },
]

/** The entry lists every file that it may load. A shared file's name says little, and would cost bytes there. */
export const chunkFileNames = ({ isDynamicEntry }: Rolldown.PreRenderedChunk): string =>
  isDynamicEntry ? "assets/[name]-[hash].js" : "assets/[hash].js"
