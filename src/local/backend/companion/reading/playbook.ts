/** General sales advice on one subject. It stands in for a language model that knows the product. */
export interface Play {
  /**
   * Shown in the summary in lower case. The summary leaves out the exact name "General", so that
   * name must stay the same in both places.
   */
  readonly topic: string
  /**
   * Decides whether a text belongs to this subject. It must not have the `g` flag, because `test`
   * would then remember its position from one text to the next and miss matches.
   */
  readonly cue: RegExp
  /**
   * Advice to the seller for a buyer's question. `adviceFor` looks it up by the moment's category,
   * so this field and the next must be named exactly like the categories.
   */
  readonly question: string
  /**
   * Advice for a buyer's objection. A drill-down also shows it as the answer to possible pushback,
   * even if nobody has objected, so it must make sense before an objection is raised.
   */
  readonly objection: string
  /** What the seller can ask after a question or an objection. */
  readonly probe: string
  /** What the seller can ask after an ordinary statement, to move on to a next step. */
  readonly followUp: string
  /** The usual reason behind the question or objection. */
  readonly background: string
}

/**
 * The order matters, because the first play whose cue matches is taken. "When can we see the
 * price?" matches both Price and Timing and gets Price, since that comes first. "How much does the
 * data export cost?" gets Security because of "data", although Price and Integration match too.
 * Broad cues such as "when" therefore belong towards the end, and a play added at the top can take
 * texts away from all the others.
 */
const PLAYS: ReadonlyArray<Play> = [
  {
    topic: "Security",
    cue: /\b(secur\w*|data|privacy|compliance|encrypt\w*|gdpr|audit)\b/i,
    question: "Name where the data is stored and who has access, then offer to send the security report today.",
    objection: "Don't argue the point. Offer a call between their security team and yours, and agree on a date for it.",
    probe: "Who signs off on security, and what do they need to see?",
    followUp: "Who runs that on your side, and what can I send them first?",
    background: "Somebody who isn't on the call has to approve, and your contact needs something to forward.",
  },
  {
    topic: "Price",
    cue: /\b(pric\w*|costs?|budget|expensive|discount|contract|afford|cheaper)\b/i,
    question:
      "Don't name a figure on the spot. Confirm the volume and the term, and promise a written offer by a date.",
    objection:
      "Find out whether it is the total or the timing. Trade a lower price only for a longer term or more volume.",
    probe: "What figure did you plan with, and when does the next budget open?",
    followUp: "What would the offer have to contain for you to sign?",
    background: "Talk about price this early usually means interest, and a budget that was set before they knew you.",
  },
  {
    topic: "Adoption",
    cue: /\b(apps?|drivers?|training|learn\w*|adopt\w*|staff|users?|complicated)\b/i,
    question: "Describe a user's first day in two sentences, and offer to show it on the call.",
    objection:
      "Agree that it only works if people use it. Show how little changes for them, and offer a trial with a few of them.",
    probe: "Who would be the hardest to win over, and could they try it first?",
    followUp: "Who should be in the first group, and when could they start?",
    background: "They have probably seen a tool fail because nobody used it, and will be blamed if it happens again.",
  },
  {
    topic: "Integration",
    cue: /\b(integrat\w*|api|import|export|sync|migrat\w*)\b/i,
    question: "Ask which system they mean and which way the data must flow, before you say yes.",
    objection: "Offer a short session with an engineer, on their real data, to size the work.",
    probe: "Which system would have to be connected on the first day?",
    followUp: "Who looks after that system, and could they join our next call?",
    background: "The fear is usually the work for their own IT team, more than a missing feature.",
  },
  {
    topic: "Timing",
    cue: /\b(when|how long|deadline|timeline|timing|rollout|quarter|next year|too soon|busy)\b/i,
    question: "Ask for the date that they need it by, and plan backwards from it aloud.",
    objection: "Ask what waiting would cost them, and offer a smaller first step that fits now.",
    probe: "What happens if this isn't in place by then?",
    followUp: "What has to be signed, and by whom, to make that date?",
    background: "A date that moves easily is a sign that something else has priority.",
  },
  {
    topic: "Competition",
    cue: /\b(competitors?|alternatives?|another vendor|other vendors?|already (use|have)|compare\w*)\b/i,
    question: "Name the one difference that matters for what they told you, and leave the rest.",
    objection: "Ask what they like about what they have, and what they would change. Speak only to the second.",
    probe: "What would you change about what you use today?",
    followUp: "What will decide between us?",
    background: "Switching has a cost, so a small improvement is no reason to move.",
  },
  {
    topic: "Results",
    cue: /\b(results?|savings?|saved|improve\w*)\b/i,
    question: "Give one figure from a customer like them, and say how it was measured.",
    objection: "Ask which figure they had hoped for, and offer to go through the numbers together.",
    probe: "Which figure would convince the people who decide?",
    followUp: "What would that be worth to you over a year?",
    background: "A result in their own words is what your contact will repeat to whoever holds the budget.",
  },
]

/**
 * Used when no cue matches, as for "It's too high.", which counts as an objection but names no
 * subject. Its own cue matches every text, but is there only because `Play` requires one: this
 * play isn't in the list, where it would hide everything after it.
 */
const GENERAL: Play = {
  topic: "General",
  cue: /(?:)/,
  question: "Answer in one sentence, then ask what made them think of it. If you don't know, promise a date.",
  objection: "Say it back in your own words and ask whether you got it right, before you answer.",
  probe: "What would have to be true for you to go ahead?",
  followUp: "What would that change for your team?",
  background: "The first thing said is seldom the whole of it, so leave room for more.",
}

/**
 * Always finds a play, even for an empty text, so callers needn't check. It returns the shared
 * object itself, not a copy: `drillDownText` compares plays with `===` to find other lines on the
 * same subject, and copies would never be equal. For the same reason, all lines without a cue
 * count as related to one another.
 */
export const playFor = (text: string): Play => PLAYS.find(({ cue }) => cue.test(text)) ?? GENERAL
