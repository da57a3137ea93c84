import type { Served } from "../serving.ts"
import { uploadHandlers } from "./upload-handlers.ts"

export const contextApi: ReadonlyArray<Served> = [uploadHandlers]
