import { parseTimestampMs } from "../session/thread-call-session.ts"

/** An answer that is made without the backend, because too little has been said to go on. */
export interface ThinContextAnswer {
  readonly eyebrow: string
  readonly bullets: ReadonlyArray<string>
  readonly text: string | null
  readonly metaLine: string | null
  readonly contextLine: string | null
}

/** Null without an agenda. */
export type Topics = ReadonlyArray<{ readonly text: string; readonly covered: boolean }> | null

const EMPTY = { bullets: [], text: null, metaLine: null, contextLine: null }

const openTopics = (topics: Topics): ReadonlyArray<string> =>
  (topics ?? []).filter(({ covered }) => !covered).map(({ text }) => text)

const withFullStop = (text: string): string => (/[.?!]$/.test(text.trim()) ? text.trim() : `${text.trim()}.`)

export const minutesSince = (startedAt: string | null, now = Date.now()): number | null => {
  const start = parseTimestampMs(startedAt)
  return start === null ? null : Math.max(0, Math.floor((now - start) / 60_000))
}

export const callElapsedLabel = (minutes: number): string =>
  minutes < 1 ? "Just started" : `${minutes} minute${minutes === 1 ? "" : "s"} in`

export const whatNextMetaLine = (topics: Topics, minutes: number | null): string | null => {
  const [first] = openTopics(topics)
  const parts = [minutes !== null && callElapsedLabel(minutes), first !== undefined && `First up: ${first}`]
  return parts.filter(Boolean).join(" · ") || null
}

export const notYetAnswer = (topics: Topics): ThinContextAnswer => {
  const [first] = openTopics(topics)
  return {
    ...EMPTY,
    eyebrow: "Nothing to say yet",
    contextLine:
      first === undefined ? "Still on scheduling." : `Call is just opening. First up: ${withFullStop(first)}`,
  }
}

export const catchUpOpeningAnswer = (topics: Topics): ThinContextAnswer => ({
  ...EMPTY,
  eyebrow: "Catch me up",
  bullets: [
    "Nothing said yet — you haven't missed anything.",
    ...openTopics(topics)
      .slice(0, 2)
      .map((topic, place) => `${place === 0 ? "Up first" : "Then"}: ${withFullStop(topic)}`),
  ],
  contextLine: "The call is just opening.",
})

export const helpMeRespondAnswer = (metaLine: string | null, text: string): ThinContextAnswer => ({
  ...EMPTY,
  eyebrow: "Help me respond",
  text,
  metaLine,
})

export const thinAnswerText = ({ bullets, contextLine, eyebrow, metaLine, text }: ThinContextAnswer): string =>
  [eyebrow, ...bullets.map((bullet) => `- ${bullet}`), text, metaLine, contextLine]
    .filter((line) => line !== null)
    .join("\n")
