/**
 * Holds the text and ages of the conversations that `seedThreads` writes into a thread store, as
 * one array per owner. Times are ages in minutes rather than dates, so the same data gives recent
 * threads for whatever `now` the seeder receives. Deals are shared constants, so exchanges that
 * cite the same deal agree on its id and company. Longer answers are Markdown in template
 * literals, and their continuation lines start at the first column because indentation would
 * become part of the message.
 */
export interface Exchange {
  readonly question: string
  readonly answer: string
  /** The deals on which the answer is based, shown as its sources. */
  readonly deals?: ReadonlyArray<{ readonly id: string; readonly company: string }>
  /**
   * Labels that `replyFields` combines into the reply's single action. Without them the reply's
   * `actions` is null.
   */
  readonly chips?: ReadonlyArray<string>
}

/**
 * Becomes one thread with two messages per exchange, so two exchanges give four messages.
 */
export interface Conversation {
  readonly title: string
  /** The age of the last message. */
  readonly minutesAgo: number
  /**
   * Oldest first. The last exchange gets the age in `minutesAgo`, and the seeder places the
   * earlier ones further back.
   */
  readonly exchanges: ReadonlyArray<Exchange>
  /**
   * The name for a workspace that the seeder adds along with this thread, with the same creation
   * time. Without it the thread's `workspaceId` is null.
   */
  readonly workspace?: string
  /**
   * A single value, so a seeded thread can't be both. "pinned" takes the time of the last message
   * as the time of the pin, and "unread" makes the seeder skip its final `markRead`. Pinned
   * conversations and those without a value end up read.
   */
  readonly is?: "pinned" | "unread"
}

/**
 * The company is more than a label: when an exchange cites exactly one deal, its name becomes the
 * query of the reply's tool call. With several deals the query is "open".
 */
const VESSIM = { id: "4101", company: "Vessim Freight" }
const OSTREL = { id: "4102", company: "Ostrel Health" }
const PELLOWBY = { id: "4103", company: "Pellowby Foods" }
const TINDRAL = { id: "4104", company: "Tindral" }
const QUENNBY = { id: "4105", company: "Quennby Retail" }

/**
 * The default of `seedThreads`. Lists sort by time, so the position of an entry here doesn't
 * decide where it is shown: the ages run 40, 900, 5, 60, 120, 1500. Figures within an answer
 * depend on each other and must change together. In the pipeline review, $174,000 is the $48,000
 * and $126,000 of the two deals that can still close.
 */
export const MARAS_CONVERSATIONS: ReadonlyArray<Conversation> = [
  {
    title: "Vessim Freight: pilot",
    minutesAgo: 40,
    is: "pinned",
    workspace: "Vessim Freight",
    exchanges: [
      {
        question: "How did the Vessim pilot go?",
        deals: [VESSIM],
        answer: `Well. After four weeks in two depots, both numbers that Ada cares about have moved:

| Measure | Before | Week four |
| --- | ---: | ---: |
| Late arrivals a week | 11 | 4 |
| Time to plan a day | 95 min | 40 min |

Lead with the late arrivals: her customers see those.`,
      },
      {
        question: "What is still open before the pilot review? Put it in a plan that I can send her.",
        deals: [VESSIM],
        answer: `Three things are open:

1. **Security.** Their team hasn't had its answers, and nothing gets signed without them.
2. **Drivers.** Ada doubts that they will open a second app. They don't have to, so show her.
3. **Size.** She hasn't named the number of depots, and the price depends on it.

The plan has a step for each.`,
        chips: ["Where does the Vessim Freight deal stand?", "Draft a follow-up to Vessim Freight"],
      },
    ],
  },
  {
    title: "Q1 pipeline review",
    minutesAgo: 900,
    is: "pinned",
    exchanges: [
      {
        question: "Which deals can still close this quarter?",
        deals: [PELLOWBY, VESSIM, OSTREL, TINDRAL],
        answer: `Two of your four, worth **$174,000** a year together.

| Deal | Value | Outlook |
| --- | ---: | --- |
| Pellowby Foods | $48,000 | Likely, if the price holds |
| Vessim Freight | $126,000 | Depends on the pilot review |
| Ostrel Health | $84,000 | Waits for its security review |
| Tindral | $36,000 | Too early |`,
      },
      {
        question: "Give me a query for that, so Idris can run it on the warehouse.",
        answer: "Here it is. It lists every open deal with a close date in this quarter, the largest first.",
        chips: ["What's happening across my deals?"],
      },
    ],
  },
  {
    title: "Prep for security call",
    minutesAgo: 5,
    is: "unread",
    exchanges: [
      {
        question: "What will Ostrel Health ask?",
        deals: [OSTREL],
        answer: `Expect three questions from Ben. You have a good answer to each.

- **Where is the data kept?** In their own region, encrypted.
- **Who can read it?** Only the people whom they invite.
- **How long does it stay after the contract ends?** Thirty days.

Don't leave without a date for the end of his review: no pilot can start before it.`,
        chips: ["Research Ostrel Health", "Log the next step for Ostrel Health in HubSpot"],
      },
    ],
  },
  {
    title: "Pellowby renewal terms",
    minutesAgo: 60,
    workspace: "Renewals",
    exchanges: [
      {
        question: "What did we offer Pellowby last year?",
        deals: [PELLOWBY],
        answer: "Forty seats for twelve months at **$48,000**, with a price that holds if they renew before March.",
      },
      {
        question: "Write the same offer for this year. Anything I should be careful about?",
        deals: [PELLOWBY],
        answer: `The offer is below. Two things could come up with Ines:

- Nine of the forty seats are used less than once a week, and her finance team has noticed.
- Routewell has sent them a cheaper offer.

Bring up the occasional seat before she does.`,
        chips: ["Prepare me for Pellowby Foods"],
      },
    ],
  },
  {
    title: "Follow-up to Tindral after the site visit",
    minutesAgo: 120,
    is: "unread",
    exchanges: [
      {
        question: "Draft a short follow-up to Jonas.",
        deals: [TINDRAL],
        answer: `> Hi Jonas,
>
> Thank you for showing us around. Starting over at five in the morning because one driver is sick stayed with me.
>
> I'm working out the savings from last month's routes. Could your sister join when we go through them?
>
> Mara`,
        chips: ["Save it as a Gmail draft", "Debrief my last call with Tindral"],
      },
    ],
  },
  {
    title: "Pricing objections this month",
    minutesAgo: 1500,
    exchanges: [
      {
        question: "Which objection to the price came up most?",
        deals: [PELLOWBY],
        answer:
          "That a seat costs the same whether somebody uses it every day or once a month. Pellowby's finance team raised it last.",
      },
      {
        question: "How should I answer it?",
        answer: `Ask how many people that is, before you defend anything. Then offer the **occasional seat** for anybody who signs in on fewer than five days a month.

It keeps the price of a full seat intact, and needs no approval from Idris.`,
      },
    ],
  },
]

/**
 * Used only if a caller passes it to `seedThreads`, since the default is the other array. The
 * discount table must stay consistent: $168,000 for two years makes $336,000, and $163,800 for
 * three years makes $491,400. Both yearly prices come from the same $210,000, less 20% and 22%.
 */
export const IDRIS_CONVERSATIONS: ReadonlyArray<Conversation> = [
  {
    title: "Team forecast",
    minutesAgo: 200,
    is: "pinned",
    exchanges: [
      {
        question: "Where does the team need me this week?",
        deals: [VESSIM, OSTREL, QUENNBY],
        answer: `In three places:

- **Vessim Freight** will ask for a price on the full rollout, and Mara may need your approval.
- **Ostrel Health** has no budget owner yet. Your check-in is the chance to find one.
- **Quennby Retail** waits for your answer on the contract.`,
        chips: ["What's happening across my deals?"],
      },
    ],
  },
  {
    title: "Quennby: discount request",
    minutesAgo: 1300,
    exchanges: [
      {
        question: "Quennby wants 22% off. What are my options?",
        deals: [QUENNBY],
        answer: `You can approve up to 20% for two years yourself. Anything more needs Finance and a term of three years.

| Offer | A year | Over the term |
| --- | ---: | ---: |
| 20% for two years | $168,000 | $336,000 |
| 22% for three years | $163,800 | $491,400 |

Offer both, and let Noor choose.`,
        chips: ["Draft a follow-up to Quennby Retail"],
      },
    ],
  },
]
