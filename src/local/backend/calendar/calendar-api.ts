import type { Served } from "../serving.ts"
import { calendarHandlers } from "./calendar-handlers.ts"
import { calendarImportHandlers } from "./calendar-import-handlers.ts"
import { connectionStatusHandlers } from "./connection-status-handlers.ts"

export const calendarApi: ReadonlyArray<Served> = [
  calendarHandlers,
  ...connectionStatusHandlers,
  ...calendarImportHandlers,
]
