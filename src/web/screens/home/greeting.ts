import { ACTIVATED_CALL_COUNT } from "./activation/home-activation.ts"

export const activationGreeting = (completedCallCount: number, firstName: string): string =>
  completedCallCount >= ACTIVATED_CALL_COUNT
    ? `Welcome back, ${firstName}.`
    : `Hello, ${firstName}. Let's get you ready for that call.`

export type DayPart = "morning" | "afternoon" | "evening"

export const dayPart = (hour: number): DayPart => {
  if (hour < 12) return "morning"
  return hour < 17 ? "afternoon" : "evening"
}

const capitalized = (text: string): string => text.charAt(0).toUpperCase() + text.slice(1)

export const DAY_PART_GREETINGS: ReadonlyArray<(part: DayPart, name: string) => string> = [
  (part, name) => `Good ${part}, ${name}.`,
  (part, name) => `${capitalized(part)}, ${name}.`,
  (_part, name) => `Let's get you ready for your next call, ${name}.`,
  (_part, name) => `What are we getting ready for, ${name}?`,
]
