import type { StoreDeps } from "../events.ts"
import { makeUploadStore } from "./upload-store.ts"

export const makeContextStore = (deps: StoreDeps) => ({ uploads: makeUploadStore(deps) })
