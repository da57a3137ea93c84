/*
 * Builds the upload and item stores from the same dependencies, as one object.
 */
import type { StoreDeps } from "../events.ts"
import { makeItemStore } from "./item-store.ts"
import { makeUploadStore } from "./upload-store.ts"

export const makeContextStore = (deps: StoreDeps) => ({ uploads: makeUploadStore(deps), items: makeItemStore(deps) })
