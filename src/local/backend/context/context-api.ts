/*
 * Gathers the upload handlers and the context handlers into one list.
 */
import type { Served } from "../serving.ts"
import { contextHandlers } from "./context-handlers.ts"
import { uploadHandlers } from "./upload-handlers.ts"

export const contextApi: ReadonlyArray<Served> = [uploadHandlers, ...contextHandlers]
