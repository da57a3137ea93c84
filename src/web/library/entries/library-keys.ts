import type { ReactivityKeys } from "#web/api/client/reactivity.ts"

/** Every read of the library carries them, and so does every write. */
export const ARTIFACT_LIBRARY_KEYS: ReactivityKeys = ["artifact-library"]
