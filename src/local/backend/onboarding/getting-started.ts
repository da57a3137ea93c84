import type { PainPoint } from "#web/api/onboarding/onboarding.ts"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { ONBOARDING_THREAD_KEY } from "#web/api/threads/thread-key.ts"
import { chips } from "../assistant/intents/offers.ts"
import { bold, bullets, firstName, paragraphs } from "../assistant/wording.ts"
import type { Person } from "../people/people-store.ts"
import type { Thread } from "../threads/thread-store.ts"
import type { World } from "../world.ts"

const HELP: Readonly<Record<PainPoint, string>> = {
  self_when_call_goes_sideways: "**On a hard call:** I listen along and suggest what to say next",
  stumped_on_technical_questions: "**A technical question:** the answer is on your screen while the buyer still waits",
  miss_key_details: "**Details and action items:** I keep them, with who owes what",
  post_call_followups: "**After a call:** the recap and the follow-up are drafted before you ask",
  underprepared_for_calls: "**Before a call:** a brief on the people, the account and what is still open",
  deal_context_across_accounts: "**Across your deals:** ask me where any of them stands",
}

const USUAL_HELP = [HELP.underprepared_for_calls, HELP.self_when_call_goes_sideways, HELP.post_call_followups]

/** Creates a new user's first thread, with a message that refers to their answers in the onboarding. */
export const openGettingStartedThread = ({ onboarding, threads }: World, { id, name }: Person): Thread => {
  const held = threads.all.find(({ externalKey, ownerId }) => ownerId === id && externalKey === ONBOARDING_THREAD_KEY)
  if (held) return held
  const { painPoints, website } = onboarding.of(id)
  const thread = threads.add({
    ownerId: id,
    title: `Getting started with ${PRODUCT_NAME}`,
    externalKey: ONBOARDING_THREAD_KEY,
  })
  threads.addMessage(thread, {
    role: "assistant",
    content: paragraphs(
      `Hi ${firstName(name)}, good to meet you. This is where I can take work off you from today:`,
      bullets(painPoints.length > 0 ? painPoints.map((painPoint) => HELP[painPoint]) : USUAL_HELP),
      website && `I'm also reading up on ${bold(website)}, so that I know what you sell.`,
      "Where would you like to begin?",
    ),
    actions: [chips("What can you do?", "Prepare me for my next meeting", "Catch me up on today")],
  })
  return thread
}
