import { keyPointsIn, promisesIn } from "../../companion/reading/call-notes.ts"
import { momentsIn } from "../../companion/reading/moments.ts"
import { asPlainMarkdown, quoted } from "../../companion/reading/spoken-lines.ts"
import type { Turn } from "../turns/turn.ts"
import { owed, said } from "../wording.ts"
import type { Account } from "./accounts.ts"
import type { Deal } from "./deal.ts"
import { type HeardCall, lastCallWith } from "./read-calls.ts"
import { readDealsIfAllowed } from "./read-deals.ts"

/** What is known about a customer. The lists contain Markdown, with the most important entry first. */
export interface Dossier {
  readonly deal: Deal | undefined
  readonly call: HeardCall | undefined
  readonly news: ReadonlyArray<string>
  readonly risks: ReadonlyArray<string>
  readonly promises: ReadonlyArray<string>
  /** Plain text. */
  readonly questions: ReadonlyArray<string>
}

const ALWAYS_WORTH_ASKING = ["Who else has a say in the decision?", "What would have to be true for you to go ahead?"]

export const readDossier = (turn: Turn, account: Account): Dossier => {
  const [deal] = readDealsIfAllowed(turn, account)
  const call = lastCallWith(turn, account)
  const lines = call?.lines ?? []
  const objections = momentsIn(lines).filter(({ category }) => category === "objection")
  const news = [
    ...keyPointsIn(lines, 2).map((line) => ({ text: said(line), at: call!.at })),
    ...(deal?.notes ?? []).map(({ at, text }) => ({ text: asPlainMarkdown(text), at })),
  ]
  return {
    deal,
    call,
    news: news.toSorted((one, other) => other.at - one.at).map(({ text }) => text),
    risks: [
      ...objections.map(({ quote }) => `On the call: ${quoted(quote)}`),
      ...(deal?.risks ?? []).map((risk) => `${risk}.`),
    ],
    promises: promisesIn(lines).map((line) => owed(turn, line)),
    questions: [
      ...new Set([...objections.map(({ play }) => play.probe), ...(deal?.openQuestions ?? []), ...ALWAYS_WORTH_ASKING]),
    ],
  }
}
