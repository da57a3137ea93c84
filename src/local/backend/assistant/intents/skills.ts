/*
 * Drafts new skills in a short dialogue and words the reply when a user invokes an existing one.
 * `createSkill` sends a card with questions, the card's answers come back as an ordinary message,
 * and `draftSkill` parses that, checks the wording and asks for approval before anything is
 * stored. For an invoked skill, `withSkillNote` is used if an intent has answered, and `showSkill`
 * if none has.
 */
import { Result } from "effect"
import { clipped } from "#contract/common/text.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { Skill } from "../../skills/skill-store.ts"
import { checkWording } from "../../skills/skill-wording.ts"
import { accountInFocus } from "../knowledge/accounts.ts"
import { readDossier } from "../knowledge/dossier.ts"
import type { Reply, Turn } from "../turns/turn.ts"
import { bold, bullets, lowerFirst, paragraphs, section } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { askApproval } from "./with-permission.ts"

/**
 * The cue of `draftSkill` repeats the first prompt word for word, and its parser takes the answers
 * by position. Change the wording or order here only together with both.
 */
const QUESTIONS = [
  { prompt: "Which task is the skill for?", options: ["Handover note", "Win story", "Weekly update"] },
  { prompt: "When should I use it?", options: ["After a call", "Before a meeting", "Only when asked"] },
  { prompt: "What should the result look like?", options: ["Three short bullets", "One paragraph", "A table"] },
]

export const createSkill: Intent = {
  cue: /\b(create|make|write|new)\b.{0,12}\bskill\b/i,
  answer: () => ({
    title: "A new skill",
    text: "Three quick questions, and I'll draft it for you.",
    actions: [{ type: "question_sequence", questions: QUESTIONS }],
  }),
}

/** Parses the message of the question card, in which each question is followed by its answer on a line with a dash. */
export const draftSkill: Intent = {
  cue: /^1\. Which task is the skill for\?\n- /,
  answer: ({ person, text, world }) => {
    // "Win story", "After a call" and "A table" become the name "Win story", the description "Use
    // after a call." and the step "Result: a table". A missing answer becomes an empty string, and
    // `checkWording` judges the outcome.
    const [task = "", when = "", shape = ""] = [...text.matchAll(/^- (.*)$/gm)].map(([, answer]) => answer!)
    const name = clipped(task, 60)
    const steps = [
      `Task: ${task}`,
      "Use what this thread, the deal and the last call say",
      `Result: ${lowerFirst(shape)}`,
    ]
    const checked = checkWording({
      name,
      description: clipped(`Use ${lowerFirst(when)}.`, 200),
      body: `# ${name}\n\n${bullets(steps)}`,
    })
    if (Result.isFailure(checked)) return { text: `I couldn't draft that skill. ${checked.failure}` }

    // The preview, the approved arguments and the saved skill all use this checked wording, so the
    // user approves what is stored.
    const wording = checked.success
    // Returns false if the name is free, so that `||` goes on to the approval. It is a function
    // because it runs twice, and the answer may change in between.
    const nameTaken = () =>
      world.skills.isNameTaken(person.organizationId, wording.name) && {
        text: `Your team has a skill named ${bold(wording.name)} already.`,
      }
    const fields = [
      { label: "Description", value: wording.description },
      { label: "Instructions", value: wording.body },
    ]
    return (
      nameTaken() ||
      askApproval("Here is the draft. It stays private until you share it.", {
        call: {
          kind: "native",
          connector: PRODUCT_NAME,
          provider: "orvo",
          action: "save a new skill",
          nativeName: "create_skill",
          group: "write",
          arguments: { ...wording },
          preview: { title: wording.name, fields },
        },
        // Checks the name again, since a teammate may have taken it while the request was waiting.
        // The step is recorded only after that check.
        run: ({ steps }) => {
          const refusal = nameTaken()
          if (refusal) return refusal
          steps.push({ toolName: "create_skill", label: "Saving the skill", args: { name: wording.name } })
          return {
            text: `${bold(wording.name)} is saved. Type / in a message to use it.`,
            // The skill is added only when `save` is called; `void` discards the result, so the
            // reply gets no reference from it.
            save: () => void world.skills.add(person, wording),
          }
        },
      })
    )
  },
}

/**
 * An intent answers in its own form, whatever a user's skill asks for. The built-in skills describe that form. Replies
 * without a title are questions or requests for approval.
 */
export const withSkillNote = (reply: Reply, { kind, name }: Skill): Reply =>
  kind === "system" || reply.title === undefined
    ? reply
    : {
        ...reply,
        text: paragraphs(
          reply.text,
          `As the local stand-in I can't follow the instructions of ${bold(name)}, so this is my usual answer.`,
        ),
      }

/** Following free-form instructions would need a language model. This only shows them, with the relevant facts. */
export const showSkill = (turn: Turn, { body, name }: Skill): Reply => {
  // The account is optional; without one, the title and the facts about the customer are left out.
  // A heading on the body's first line is dropped, because the name is already shown, and each
  // remaining line is quoted: "# Win story", a blank line and "- Task: x" become "> - Task: x".
  const account = accountInFocus(turn)
  const dossier = account && readDossier(turn, account)
  return {
    title: account ? `${name}: ${account.name}` : name,
    text: paragraphs(
      `As the local stand-in I can't reason through ${bold(name)}, but here is what it says.`,
      body.replace(/^# .*\n+/, "").replace(/^/gm, "> "),
      dossier && section(turn, `What I know of ${account.name}`, [...dossier.risks, ...dossier.news]),
    ),
  }
}
