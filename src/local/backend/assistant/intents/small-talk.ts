import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import type { Reply } from "../turns/turn.ts"
import { bullets, firstName, paragraphs } from "../wording.ts"
import type { Intent } from "./intent.ts"
import { chips, STARTERS } from "./offers.ts"

/** Also used when the assistant opens a conversation. */
export const greeting: Intent = {
  cue: /^(|hi|hello|hey|good (morning|afternoon|evening)|help|continue in chat|(what|who) are you|what can you (do|help)( me)?( with)?)\W*$/i,
  answer: ({ person }) => ({
    title: `Getting started with ${PRODUCT_NAME}`,
    text: paragraphs(
      `Hi ${firstName(person.name)}, I'm ${PRODUCT_NAME}. I can help at each step of a deal:`,
      bullets([
        "**Before a call:** research the people, write a brief and an agenda",
        "**During it:** catch you up, and suggest what to ask or say",
        "**Afterwards:** debrief it, draft the follow-up and log it in your CRM",
      ]),
    ),
    actions: [chips(...STARTERS)],
  }),
}

export const thanks: Intent = {
  cue: /^(thanks|thank you|great|perfect|ok|okay)\W*$/i,
  answer: () => ({ text: "Any time." }),
}

export const fallbackReply = (): Reply => ({
  text: `I'm the local stand-in for ${PRODUCT_NAME}'s assistant, without a language model, so I can only answer from your calendar, calls, deals and files.`,
  actions: [chips(...STARTERS)],
})
