import type { ReactivityKeys } from "#web/api/client/reactivity.ts"

/** Shared by the library's reads and writes, so that each write refetches the reads. */
export const ARTIFACT_LIBRARY_KEYS: ReactivityKeys = ["artifact-library"]
