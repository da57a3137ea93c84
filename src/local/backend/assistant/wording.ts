import { asPlainMarkdown, firstNameOf, quoted, type SpokenLine } from "../companion/reading/spoken-lines.ts"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { Turn } from "./turns/turn.ts"

const DAY_MS = DAY_MINUTES * MINUTE_MS

/** Null and false parts are omitted. */
type Part = string | false | null | undefined

export const paragraphs = (...parts: ReadonlyArray<Part>): string => parts.filter(Boolean).join("\n\n")

export const bullets = (items: ReadonlyArray<string>): string => items.map((item) => `- ${item}`).join("\n")

export const numbered = (items: ReadonlyArray<string>): string =>
  items.map((item, index) => `${index + 1}. ${item}`).join("\n")

/** Columns of numbers are aligned right. */
export const table = (head: ReadonlyArray<string>, rows: ReadonlyArray<ReadonlyArray<string>>): string => {
  const rule = head.map((_, column) => (rows.every((cells) => /^\$?[\d,]+$/.test(cells[column]!)) ? "---:" : "---"))
  return [head, rule, ...rows].map((cells) => `| ${cells.join(" | ")} |`).join("\n")
}

/** Escapes Markdown, because the text comes from users. */
export const bold = (text: string): string => `**${asPlainMarkdown(text.trim())}**`

export const listed = (items: Iterable<string>): string => new Intl.ListFormat("en").format(items)

export const counted = (count: number, noun: string): string =>
  `${count === 1 ? "one" : count} ${noun}${count === 1 ? "" : "s"}`

export const dollars = (amount: number): string => `$${amount.toLocaleString("en-US")}`

export const lowerFirst = (text: string): string => text.charAt(0).toLowerCase() + text.slice(1)

export const firstName = (name: string): string => name.split(" ")[0]!

export const said = (line: SpokenLine): string => `${asPlainMarkdown(firstNameOf(line))}: ${quoted(line.text)}`

export const owed = ({ person }: Turn, line: SpokenLine): string =>
  `${bold(line.speaker === person.name ? "You" : firstNameOf(line))}: ${quoted(line.text)}`

// Wording that depends on the user's personality settings

const scalesOf = ({ person, world }: Turn) => world.personality.of(person.id)

/** As many items as the user's setting for information depth allows. */
export const toDepth = <Item>(turn: Turn, items: ReadonlyArray<Item>): ReadonlyArray<Item> =>
  items.slice(0, [1, 3, 8][scalesOf(turn).informationDepth - 1])

/** Omitted if there are no items. */
export const section = (turn: Turn, heading: string, items: ReadonlyArray<string>): Part =>
  items.length > 0 && `**${heading}**\n\n${bullets(toDepth(turn, items))}`

/** `action` is an imperative sentence without its full stop. */
export const advice = (turn: Turn, action: string): string =>
  [
    `If it feels right, you could ${lowerFirst(action)}.`,
    `My suggestion: ${lowerFirst(action)}.`,
    `Don't let this slip: ${lowerFirst(action)}.`,
  ][scalesOf(turn).assertiveness - 1]!

// Dates and times in the user's time zone

const format = ({ timeZone }: Turn, time: number, options: Intl.DateTimeFormatOptions): string => {
  try {
    return new Intl.DateTimeFormat("en-US", { ...options, timeZone }).format(time)
  } catch {
    // This machine doesn't know the client's time zone, so its own is used.
    return new Intl.DateTimeFormat("en-US", options).format(time)
  }
}

/** The number of days from today: 0 is today, 1 tomorrow, -1 yesterday. */
export const daysAhead = (turn: Turn, time: number): number => {
  const midnightOf = (at: number) => Date.parse(`${format(turn, at, { dateStyle: "medium" })} UTC`)
  return Math.round((midnightOf(time) - midnightOf(turn.world.now())) / DAY_MS)
}

export const clockTime = (turn: Turn, time: number): string => format(turn, time, { timeStyle: "short" })

export const shortDate = (turn: Turn, time: number): string => format(turn, time, { month: "short", day: "numeric" })

/** "today", "tomorrow", "yesterday" or "on Mar 3". */
export const day = (turn: Turn, time: number): string =>
  ["yesterday", "today", "tomorrow"][daysAhead(turn, time) + 1] ?? `on ${shortDate(turn, time)}`

export const dayAndTime = (turn: Turn, time: number): string => `${day(turn, time)} at ${clockTime(turn, time)}`
