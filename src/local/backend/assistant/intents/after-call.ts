/*
 * Answers requests that follow a call: a debrief, a follow-up email and a Gmail draft of that
 * email, plus a fallback for other questions in the call's own thread. Each intent pairs a pattern
 * with an `answer`, which picks a call or a customer from the turn and builds the reply from what
 * is known about it. `followUp` and `saveDraft` compose their email with `emailTo`, and are also
 * linked through the thread: the first shows its draft as a quote, and the second reads that quote
 * back.
 */
import { randomUUID } from "node:crypto"
import type { CalendarMeeting } from "#web/api/calendar/calendar-meeting.ts"
import { calendarThreadKey } from "#web/api/threads/thread-key.ts"
import { keyPointsIn, promisesIn } from "../../companion/reading/call-notes.ts"
import { momentsIn, replyTo } from "../../companion/reading/moments.ts"
import { asPlainMarkdown, quoted, withoutEscapes } from "../../companion/reading/spoken-lines.ts"
import { type Account, accountAskedFor, accountIn, accountInFocus } from "../knowledge/accounts.ts"
import { meetingOfRun } from "../knowledge/automation-run.ts"
import { mcpToolName } from "../knowledge/connector-access.ts"
import { readDossier } from "../knowledge/dossier.ts"
import { heardCalls, isCallWith, readCalls } from "../knowledge/read-calls.ts"
import { created, sourceRef } from "../knowledge/sources.ts"
import type { Turn } from "../turns/turn.ts"
import { bold, bullets, day, firstName, listed, owed, paragraphs, said, section } from "../wording.ts"
import { actionPlan, bareCatchUp } from "./during-call.ts"
import type { Intent } from "./intent.ts"
import { chips, whichCustomer } from "./offers.ts"
import { withPermission } from "./with-permission.ts"
import { writeDocument } from "./write-document.ts"

/**
 * A call is tied to a meeting through its thread, whose external key is derived from the meeting's
 * id. A null `threadId` matches no thread.
 */
export const isThreadOf = ({ world }: Turn, meeting: CalendarMeeting, threadId: string | null) =>
  world.threads.all.some(({ externalKey, id }) => id === threadId && externalKey === calendarThreadKey(meeting.id))

/** The latest call with the customer named in the text, else the thread's own call, else the latest ended one. */
const callInFocus = (turn: Turn) => {
  const named = accountAskedFor(turn)
  const meeting = meetingOfRun(turn)
  return readCalls(turn, (calls) => {
    // If the named customer has no call, the result is empty; another customer's call isn't put in
    // its place.
    if (named) return calls.filter((call) => isCallWith(call, named)).slice(0, 1)
    // An automation runs for one particular meeting, so another call must not be used instead.
    if (meeting) return calls.filter(({ threadId }) => isThreadOf(turn, meeting, threadId)).slice(0, 1)
    const own = calls.filter(({ threadId }) => threadId === turn.thread.id)
    // The order of the three lists is the order of preference, and duplicates do no harm because
    // one call is taken. With one live and one ended call, neither from this thread, the ended one
    // wins; a live call is used if there is nothing else.
    return [...own, ...calls.filter(({ isLive }) => !isLive), ...calls].slice(0, 1)
  })[0]
}

export const debrief: Intent = {
  cue: /\b(debrief|recap)\b|\b(summar\w+|notes|action items)\b.{0,30}\b(call|meeting)\b|\b(call|meeting) (summary|notes)\b|^(how|what)\b.{0,40}\blast (call|meeting)\b/i,
  answer: (turn) => {
    const call = callInFocus(turn)
    if (!call) return { text: "I have no recorded call to go through yet.", actions: [chips("Join my next call")] }
    const { at, lines, title } = call
    const buyers = new Set(lines.filter(({ isBuyer }) => isBuyer).map(({ speaker }) => asPlainMarkdown(speaker)))
    const raised = momentsIn(lines).map((moment) => {
      const reply = replyTo(moment, lines)
      return `${quoted(moment.quote)} ${reply ? `Answer: ${quoted(reply.text)}` : "**Not answered.**"}`
    })
    const promises = promisesIn(lines).map((line) => owed(turn, line))
    const account = accountIn(turn, [title, ...buyers].join(" "))
    return {
      title: `Debrief of ${title}`,
      text: paragraphs(
        `${bold(title)} was ${day(turn, at)}${buyers.size > 0 ? `, with ${listed(buyers)}` : ""}.`,
        section(turn, "Recap", keyPointsIn(lines, 3).map(said)),
        section(turn, "Questions and objections", raised),
        promises.length > 0
          ? `**Decisions and follow-ups**\n\n${bullets(promises)}`
          : "Nobody committed to a next step.",
      ),
      actions: [
        chips(
          account && `Draft a follow-up to ${account.name}`,
          account && `Where does the ${account.name} deal stand?`,
          "Add this to my notes in Drive",
        ),
      ],
    }
  },
}

const NO_MODEL = "Without a language model, I can only show you what was said."

/** Answers any other question in the thread of a call with what was said in that call. */
export const ownCall: Intent = {
  cue: /\S/,
  // The pattern matches any text that isn't blank, so `null` is the answer in a thread without a
  // call. Questions about next steps go to the action plan; the rest get a catch-up while the call
  // is live and a debrief once it has ended.
  answer: (turn) => {
    const call = heardCalls(turn).find(({ threadId }) => threadId === turn.thread.id)
    if (call && /\b(next steps?|promise[ds]?|commit(ted|ments?)?)\b/i.test(turn.text)) return actionPlan.answer(turn)
    const reply = call && (call.isLive ? bareCatchUp : debrief).answer(turn)
    return reply ? { ...reply, text: paragraphs(NO_MODEL, reply.text) } : null
  },
}

/**
 * Falls back step by step: without a call there are no lines, hence no quote and no promises, and
 * without a deal the name comes from the first buyer who speaks and `to` is null.
 */
const emailTo = (turn: Turn, account: Account) => {
  const { call, deal } = readDossier(turn, account)
  const lines = call?.lines ?? []
  const name = deal?.contact.name ?? lines.find(({ isBuyer }) => isBuyer)?.speaker
  const heard = keyPointsIn(lines, 3).find(({ isBuyer }) => isBuyer)
  // The email lists what the seller's side has agreed to do, so the buyers' promises are left out.
  const promises = promisesIn(lines).filter(({ isBuyer }) => !isBuyer)
  const body = paragraphs(
    name ? `Hi ${asPlainMarkdown(firstName(name))},` : "Hello,",
    call
      ? `Thank you for your time ${day(turn, call.at)}.${heard ? ` One thing you said stayed with me: ${quoted(heard.text)}` : ""}`
      : "I'd like to pick up where we left off, and hear what has moved on your side.",
    promises.length > 0 &&
      `As agreed:\n\n${bullets(promises.map(({ text }) => asPlainMarkdown(text.replace(/^(Then|So|And),? /, ""))))}`,
    deal?.openQuestions[0] ?? "Would twenty minutes later this week work for the next step?",
    ["Best regards,", turn.person.name, turn.person.email].join("\n"),
  )
  return { to: deal?.contact.email ?? null, subject: call ? "Following up on our call" : "Next steps", body }
}

/**
 * The last part of the pattern takes "Send them the offer" but not "Send me the offer", which asks
 * for something other than an email to a customer.
 */
export const followUp: Intent = {
  cue: /\b(draft|write|compose|send)\b.{0,40}\b(follow[- ]?up|(e-?)?mail|thank[- ]you)\b|^follow[- ]?up\b|^send (?!(it|me|that|this|us)\b)\w+ (an?|my|our|the)\b/i,
  answer: (turn) => {
    const account = accountInFocus(turn)
    if (!account) return whichCustomer(turn, (name) => `Draft a follow-up to ${name}`)
    const { body, subject } = emailTo(turn, account)
    const email = paragraphs(`**Subject:** ${subject}`, body)
    // Each line is quoted, blank ones included, so the email stays one block that `shownEmail` can
    // find. The saved document gets the unquoted text.
    return {
      title: `Follow-up to ${account.name}`,
      text: paragraphs("Here is a draft.", email.replace(/^/gm, "> ")),
      save: writeDocument(turn, `${account.name}: follow-up email`, email),
      actions: [chips("Save it as a Gmail draft", `Log the next step for ${account.name} in HubSpot`)],
    }
  },
}

/** The latest email draft in the thread, which the assistant's reply shows as a quote. */
const shownEmail = ({ thread }: Turn): string | undefined =>
  thread.messages
    .filter(({ role }) => role === "assistant")
    .map(({ content }) => /^> (Hi .+|Hello),(\n>.*)+/m.exec(content)?.[0].replace(/^> ?/gm, ""))
    .findLast(Boolean)

export const saveDraft: Intent = {
  cue: /\b(save|put|create|draft)\b.{0,60}\bgmail\b/i,
  answer: (turn) => {
    const account = accountInFocus(turn)
    if (!account) return whichCustomer(turn, (name) => `Save a Gmail draft to ${name}`)
    const email = emailTo(turn, account)
    // A customer named in the message gets a newly composed email. Otherwise the body last shown
    // in the thread is saved, so the user gets the text they have read; the recipient and subject
    // still come from `email`.
    const body = (accountIn(turn, turn.text) ? undefined : shownEmail(turn)) ?? email.body
    const args = { ...email, body: withoutEscapes(body) }
    return withPermission(turn, {
      provider: "gmail",
      tool: "create_draft",
      action: "save a draft in Gmail",
      args,
      run: ({ person, steps, world }) => {
        const id = randomUUID()
        const sources = [created(sourceRef("gmail", id, args.subject, "https://mail.google.com/mail/#drafts"))]
        steps.push({
          toolName: mcpToolName("gmail", "create_draft"),
          label: "Saving the draft",
          args,
          provider: "gmail",
          sources,
        })
        return {
          text: "The draft is in Gmail. Nothing goes out until you send it.",
          // The draft is stored when `save` is called, not while the reply is being built.
          save: () => void world.assistant.drafts.push({ id, ownerId: person.id, ...args }),
        }
      },
    })
  },
}
