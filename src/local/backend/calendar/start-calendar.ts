import type { SeededPeople, World } from "../world.ts"
import { SEEDED_MEETINGS } from "./calendar-seed.ts"

export const startCalendar = ({ calendar }: World, { idris, mara }: SeededPeople): void => {
  for (const meeting of SEEDED_MEETINGS) calendar.addMeeting(mara, meeting)
  for (const { id } of [mara, idris]) calendar.providers.set(id, "google-calendar")
}
