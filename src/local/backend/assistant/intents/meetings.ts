/*
 * Answers requests about meetings: a brief beforehand, research on the guests, an agenda, an offer
 * to join a call, and a refusal to change the calendar. The brief and a new agenda go through
 * `aboutMeeting`, which settles the calendar and the meeting first; research does its own lookup,
 * because it also works for a customer without a meeting. With an account, the content comes from
 * `readDossier`. Without one, the meeting counts as internal and the user's deals stand in. The
 * agenda is stored only when the reply's `save` is called, not while the answer is composed.
 */
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { ContextCardAction } from "#web/api/actions/action-records.ts"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { asPlainMarkdown, quoted } from "../../companion/reading/spoken-lines.ts"
import type { DraftTopic } from "../../library/agenda-store.ts"
import { type Account, accountIn, accountInFocus, accountOfMeeting, guestsOf } from "../knowledge/accounts.ts"
import type { Deal } from "../knowledge/deal.ts"
import { type Dossier, readDossier } from "../knowledge/dossier.ts"
import { hasCalendar, meetingInFocus } from "../knowledge/read-calendar.ts"
import { liveCalls } from "../knowledge/read-calls.ts"
import { mayReadDeals, readDealsIfAllowed } from "../knowledge/read-deals.ts"
import type { Reply, Turn } from "../turns/turn.ts"
import {
  advice,
  bold,
  bullets,
  counted,
  day,
  dayAndTime,
  dollars,
  listed,
  numbered,
  paragraphs,
  section,
  shortDate,
} from "../wording.ts"
import { dealTable } from "./deals.ts"
import type { Intent } from "./intent.ts"
import { actionCard, chips, needsCalendar, NO_MEETING } from "./offers.ts"
import { writeDocument } from "./write-document.ts"

/**
 * Runs `answer` only if there is a calendar and a meeting, and otherwise replies with what is
 * missing. It never returns null, so once the cue of an intent built on it matches, `firstAnswer`
 * looks no further. `account` is undefined if the meeting belongs to no known account, and each
 * caller has to handle that.
 */
const aboutMeeting =
  (answer: (turn: Turn, meeting: CalendarMeeting, account: Account | undefined) => Reply) =>
  (turn: Turn): Reply => {
    if (!hasCalendar(turn)) return needsCalendar()
    const meeting = meetingInFocus(turn)
    return meeting ? answer(turn, meeting, accountOfMeeting(turn, meeting)) : NO_MEETING
  }

/**
 * Gives the opening sentence on a meeting. The user, booked resources and people who declined are
 * left out. The guest whose email is that of the deal's contact is introduced with the deal's name
 * and role; others appear by name, or by email if they have none.
 */
const whenAndWho = (turn: Turn, meeting: CalendarMeeting, deal?: Deal): string => {
  const start = Date.parse(meeting.startTime)
  const others = meeting.participants
    .filter(({ resource, responseStatus, self }) => !self && !resource && responseStatus !== "declined")
    .map(({ email, name }) =>
      email === deal?.contact.email ? `${deal.contact.name}, their ${deal.contact.role}` : (name ?? email),
    )
  // If nobody is left after the filter, the clause is dropped and the sentence ends after the
  // time.
  const company = others.length > 0 ? `, with ${asPlainMarkdown(listed(others))}` : ""
  // The comparison is strict, so a meeting that starts at this very moment "began".
  return `${bold(meeting.title)} ${start > turn.world.now() ? "is" : "began"} ${dayAndTime(turn, start)}${company}.`
}

/**
 * Used when the meeting has no account. An empty list of deals may mean that there are none or
 * that they may not be read, and the text doesn't say which. Unlike the brief for a customer, this
 * reply has no `save`, so no document is written.
 */
const prepareInternal = (turn: Turn, meeting: CalendarMeeting): Reply => {
  const deals = readDealsIfAllowed(turn)
  return {
    title: `Prep for ${meeting.title}`,
    text: paragraphs(
      whenAndWho(turn, meeting),
      deals.length > 0
        ? `It is an internal meeting, so here is your pipeline.\n\n${dealTable(turn, deals)}`
        : "It is an internal meeting, and I have no notes for it.",
    ),
    actions: [chips("Create agenda")],
  }
}

export const prepare: Intent = {
  cue: /\b(prep|prepare|preparation|brief|get ready|what should I ask)\b/i,
  answer: aboutMeeting((turn, meeting, account) => {
    if (!account) return prepareInternal(turn, meeting)
    const { call, deal, news, promises, questions, risks } = readDossier(turn, account)
    // The second part appears only if both the deal and the call are missing. Its wording depends
    // on `mayReadDeals`, because without that permission a missing deal doesn't show that none
    // exists.
    const brief = paragraphs(
      whenAndWho(turn, meeting, deal),
      !deal &&
        !call &&
        (mayReadDeals(turn)
          ? "I have no deal and no earlier call with them, so treat it as a first conversation."
          : "I know of no earlier call with them, and can't look up their deal in HubSpot here."),
      section(turn, "Where it stands", news),
      section(turn, "Watch out for", risks),
      section(turn, "Promised last time", promises),
      section(turn, "Worth asking", questions.map(quoted)),
      deal && advice(turn, deal.nextStep),
    )
    // The text shown is also the text handed to `writeDocument`, so the document and the reply
    // agree. The chips name the account, which lets the next message state its customer by itself.
    return {
      title: `Prep for ${account.name}`,
      text: brief,
      save: writeDocument(turn, `${account.name}: meeting brief`, brief),
      actions: [chips(`Create agenda for ${account.name}`, `Research ${account.name}`, "Send this to me on Slack")],
    }
  }),
}

const contactCard = (turn: Turn, { amount, closesAt, company, contact, stage }: Deal): ContextCardAction => ({
  type: "context_card",
  title: contact.name,
  fields: [
    { label: "Role", value: `${contact.role}, ${company}` },
    { label: "Email", value: contact.email },
    { label: "Deal", value: `${stage} · ${dollars(amount)} · closes ${shortDate(turn, closesAt)}` },
  ],
  chips: null,
})

export const research: Intent = {
  cue: /\b(research|who is|who['’]s (attending|coming)|attendees|who (am I|are we) meeting|(people|who will be) (at|in|on))\b/i,
  // Returning null hands the message on to later intents. That happens for a "who is" question
  // that names no known account and doesn't refer to a meeting. "Who is in the meeting?" contains
  // "in the" and is answered here, whereas "Who is our new lawyer?" is passed on. The test reads
  // the full text, whereas the cue was tested with meeting titles removed.
  answer: (turn) => {
    if (
      /\bwho is\b/i.test(turn.text) &&
      !/\b(attending|coming|(at|in|on) (my|the|this))\b/i.test(turn.text) &&
      !accountIn(turn, turn.text)
    )
      return null
    const meeting = meetingInFocus(turn)
    // A meeting decides the account alone. The account in focus counts only if there is no
    // meeting; otherwise an internal meeting would get a report on an unrelated customer.
    const account = (meeting && accountOfMeeting(turn, meeting)) ?? (meeting ? undefined : accountInFocus(turn))
    if (meeting && !account)
      return { text: `${whenAndWho(turn, meeting)} Nobody from outside your company is invited.` }
    if (!account) return hasCalendar(turn) ? NO_MEETING : needsCalendar()

    const { call, deal, news, questions } = readDossier(turn, account)
    // Names the guests for the case without a deal, where they are all that the first sentence can
    // offer.
    const guests = meeting ? guestsOf(turn, meeting).map(({ email, name }) => asPlainMarkdown(name ?? email)) : []
    // The contact card needs a deal, and the chip for preparing needs a meeting. `chips` drops the
    // undefined label if there is none.
    return {
      title: `Research on ${account.name}`,
      text: paragraphs(
        meeting && whenAndWho(turn, meeting, deal),
        deal
          ? `${bold(account.name)}. ${deal.about}`
          : `I have no deal for ${bold(account.name)}${guests.length > 0 ? `, so I only know that ${listed(guests)} will be there` : ""}.`,
        call && `You last spoke ${day(turn, call.at)}.`,
        section(turn, "What you should know", news),
        section(turn, "Open with", questions.slice(0, 2).map(quoted)),
      ),
      actions: [
        ...(deal ? [contactCard(turn, deal)] : []),
        chips(meeting && `Prepare me for ${account.name}`, `Where does the ${account.name} deal stand?`),
      ],
    }
  },
}

/**
 * Turns a dossier into topics, in the order of the talk. With five notes and four questions,
 * "Where we stand" gets notes four and five, and "Open questions" the first three. Without a deal
 * that topic is left out, and the last one falls back to "Agree on a next step".
 */
const topicsFor = ({ deal, questions }: Dossier): ReadonlyArray<DraftTopic> => [
  { text: "What has changed since we last spoke", kind: "ask" },
  ...(deal ? [{ text: "Where we stand", items: deal.notes.slice(-2).map(({ text }) => text) }] : []),
  { text: "Open questions", kind: "ask", items: questions.slice(0, 3).map((text) => ({ text, kind: "ask" as const })) },
  { text: deal?.nextStep ?? "Agree on a next step", kind: "decide" },
]

/**
 * Takes at most four deals, each with its next step as the single item. Six deals give six topics:
 * four companies and the two fixed ones. No deals leave just the fixed ones.
 */
const internalTopics = (deals: ReadonlyArray<Deal>): ReadonlyArray<DraftTopic> => [
  ...deals.slice(0, 4).map(({ company, nextStep }) => ({ text: company, items: [nextStep] })),
  { text: "Where help is needed", kind: "ask" },
  { text: "Who does what by when", kind: "decide" },
]

export const agenda: Intent = {
  cue: /\bagenda\b|\btopics for\b/i,
  answer: (turn) => {
    const { person, steps, thread, world } = turn
    // Looked up before `aboutMeeting`, so a thread with an agenda gets it back even if no calendar
    // is connected or no meeting is found.
    const held = world.agendas.ofThread(thread.id)
    // Keeps an existing agenda: it may contain the user's marks, or be in use in a running call.
    if (held) {
      const open = held.topics.filter(({ covered }) => !covered).map(({ text }) => asPlainMarkdown(text))
      return {
        text: paragraphs(
          `This thread has its agenda already, with ${open.length > 0 ? `${counted(open.length, "topic")} still open:` : "every topic covered."}`,
          bullets(open),
        ),
        // Writes nothing to the agenda store. It only links this reply to the agenda that exists.
        save: () => ({ agendaRef: { id: held.id, title: held.title } }),
      }
    }
    // `aboutMeeting` returns a function, which is called at once with the same turn. The topics
    // are fixed here, so the list in the text and the one saved later are the same.
    return aboutMeeting((_, { title }, account) => {
      const topics = account ? topicsFor(readDossier(turn, account)) : internalTopics(readDealsIfAllowed(turn))
      steps.push({ toolName: "save_meeting_agenda", label: "Writing the agenda", args: { title } })
      return {
        title: `Agenda for ${title}`,
        text: paragraphs(
          `Here is an agenda for ${bold(title)}.`,
          numbered(topics.map(({ text }) => asPlainMarkdown(text))),
        ),
        // The agenda's id exists only after saving, so the reference to it has to be returned from
        // here.
        save: () => {
          const saved = world.agendas.save({ ownerId: person.id, threadId: thread.id, title, topics })
          return { agendaRef: { id: saved.id, title: saved.title } }
        },
      }
    })(turn)
  },
}

const CALL_BENEFITS = [
  { icon: "material-symbols:headphones", text: "A live transcript, and help while you talk" },
  { icon: "material-symbols:auto-awesome", text: "A summary with follow-ups afterwards" },
]

/**
 * The cue allows one word before the noun: "join my next call" matches, "join my next sales call"
 * doesn't. The answer itself joins nothing; it offers a card whose button opens the next step.
 */
export const joinCall: Intent = {
  cue: /\b(join|record|transcribe|add \w+ to) (my|the|this|a|our) (\w+ )?(call|meeting)\b/i,
  answer: (turn) => ({
    title: "Join a call",
    text: "Add me here with the meeting's link, and I'll join it.",
    actions: [
      actionCard({
        icon: "material-symbols:videocam",
        title: `Add ${PRODUCT_NAME} to your call`,
        explanation: "Works with Zoom, Teams and Meet.",
        // A user who is in an assisted call already knows the benefits.
        items: liveCalls(turn).length > 0 ? null : CALL_BENEFITS,
        ctaLabel: `Add ${PRODUCT_NAME} to call`,
        ctaAction: "open_add_orvo_modal",
        dismissLabel: null,
      }),
      { type: "link_action", label: "See your meetings", targetKind: "route", targetValue: "/home" },
    ],
  }),
}

/** Its words would otherwise be taken for a question about the day or a customer. */
export const changeCalendar: Intent = {
  cue: /^(?!.*\bdid\b).*(\b(remind me to|set a reminder)\b|\b((book|cancel|move|(re)?schedule) (an?|the|my)|set up a) (\w+ ){0,3}(call|meeting|follow[- ]?up)\b(?! e-?mail))/i,
  answer: () => ({ text: "I can't set reminders or change your calendar." }),
}
