import { useState } from "react"
import { useClock } from "#web/api/hooks/use-clock.ts"
import { DAY_PART_GREETINGS, dayPart } from "./greeting.ts"
import type { ThreadStart } from "#web/conversation/new-thread/use-start-thread.ts"
import { Greeting } from "./home-heading.tsx"

/** Picks a random greeting at each visit. */
export const RotatingGreeting = ({ start }: { readonly start: ThreadStart }) => {
  const [template] = useState(() => DAY_PART_GREETINGS[Math.floor(Math.random() * DAY_PART_GREETINGS.length)]!)
  const part = dayPart(useClock().getHours())
  return <Greeting start={start} greet={(name) => template(part, name)} />
}
