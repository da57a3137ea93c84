import { useState } from "react"
import { DAY_PART_GREETINGS, dayPart } from "./greeting.ts"
import type { ThreadStart } from "#web/conversation/new-thread/use-start-thread.ts"
import { Greeting } from "./home-heading.tsx"

/** Picks a random greeting at each visit. */
export const RotatingGreeting = ({ start }: { readonly start: ThreadStart }) => {
  const [greet] = useState(() => {
    const part = dayPart(new Date().getHours())
    const template = DAY_PART_GREETINGS[Math.floor(Math.random() * DAY_PART_GREETINGS.length)]!
    return (name: string) => template(part, name)
  })
  return <Greeting start={start} greet={greet} />
}
