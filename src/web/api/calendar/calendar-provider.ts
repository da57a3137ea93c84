import { Schema } from "effect"

export const CalendarProvider = Schema.Literals(["google-calendar", "microsoft-outlook"])
export type CalendarProvider = typeof CalendarProvider.Type
