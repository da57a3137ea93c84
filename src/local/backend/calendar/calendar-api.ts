import type { Served } from "../serving.ts"
import { calendarHandlers } from "./calendar-handlers.ts"
import { calendarImportHandlers } from "./calendar-import-handlers.ts"
import { googleHandlers } from "./google-handlers.ts"
import { outlookHandlers } from "./outlook-handlers.ts"

export const calendarApi: ReadonlyArray<Served> = [
  calendarHandlers,
  googleHandlers,
  outlookHandlers,
  ...calendarImportHandlers,
]
