import type { SeededPeople, World } from "../world.ts"
import { IDRIS_MEETINGS, MARAS_MEETINGS } from "./calendar-seed.ts"

export const startCalendar = ({ calendar }: World, { idris, mara }: SeededPeople): void => {
  for (const meeting of MARAS_MEETINGS) calendar.addMeeting(mara, meeting)
  for (const meeting of IDRIS_MEETINGS) calendar.addMeeting(idris, meeting)
  for (const { id } of [mara, idris]) calendar.providers.set(id, "google-calendar")
}
