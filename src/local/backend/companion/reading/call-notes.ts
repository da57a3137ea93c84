import { momentIn } from "./moments.ts"
import { hasSubstance, isQuestion, sentencesOf, type SpokenLine } from "./spoken-lines.ts"

const PROMISE = /\b(I|we)(['’]ll| will| can send)\b/i
/** Sellers mostly note down figures and dates. */
const FIGURE = /\d|\b(two|three|four|five|six|seven|eight|nine|ten|eleven|twelve|\w+teen|twenty|hundred|thousand)\b/i

const statementsIn = (lines: ReadonlyArray<SpokenLine>): ReadonlyArray<SpokenLine> =>
  lines.flatMap((line) =>
    sentencesOf(line.text)
      .filter((text) => hasSubstance(text) && !isQuestion(text))
      .map((text) => Object.assign({}, line, { text })),
  )

/** The sentences in which somebody promises to do something. */
export const promisesIn = (lines: ReadonlyArray<SpokenLine>): ReadonlyArray<SpokenLine> =>
  statementsIn(lines).filter(({ text }) => PROMISE.test(text))

/** The most informative statements in chronological order, without questions, objections and promises. */
export const keyPointsIn = (lines: ReadonlyArray<SpokenLine>, limit: number): ReadonlyArray<SpokenLine> => {
  const points = statementsIn(lines.filter((line) => !momentIn(line))).filter(({ text }) => !PROMISE.test(text))
  const weightOf = ({ isBuyer, text }: SpokenLine) =>
    (isBuyer ? 100 : 0) + (FIGURE.test(text) ? 50 : 0) + Math.min(text.length, 49)
  const chosen = new Set(points.toSorted((one, other) => weightOf(other) - weightOf(one)).slice(0, limit))
  return points.filter((point) => chosen.has(point))
}
