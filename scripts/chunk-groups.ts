import type { Rolldown } from "vite"
import { route, SHARE_PAGE, SHELL } from "./first-screen-loading.ts"

/** Whether the module named by `root` imports this one statically, directly or through others. */
const isImportedBy = (root: string, id: string, graph: Rolldown.ChunkingContext): boolean => {
  const importers = new Set([id])
  // Iterating over a set also visits the elements that are added meanwhile.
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
 * By default, the bundler makes a chunk for each distinct set of importers. Each new screen would then split the shared
 * code into more tiny files, which compress badly. A module goes into the first group that matches.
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

/** Shared chunks are named by a hash alone, because the entry lists every file that it may load. */
export const chunkFileNames = ({ isDynamicEntry }: Rolldown.PreRenderedChunk): string =>
  isDynamicEntry ? "assets/[name]-[hash].js" : "assets/[hash].js"
