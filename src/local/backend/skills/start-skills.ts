/*
 * Seeds the skill store with five example skills for two of the seeded people. Times are counted
 * back from the world's clock, so the skills keep the same ages whenever the world is created. The
 * set mixes skills that are shared and have no owner, skills that give neither field, and one that
 * is switched off. They are added from the oldest creation time to the newest.
 */
import { DAY_MINUTES, isoTime, MINUTE_MS } from "../time.ts"
import type { SeededPeople, World } from "../world.ts"

export const startSkills = ({ now, skills }: World, { idris, mara }: SeededPeople): void => {
  // Accepts fractions: 0.2 days is 288 minutes, so that time lies 4 hours and 48 minutes before
  // now.
  const daysAgo = (days: number) => isoTime(now() - days * DAY_MINUTES * MINUTE_MS)

  // Shared skills pair a null `ownerId` with a `sharedAt` that isn't earlier than `createdAt`.
  // `handOverSkills` compares `ownerId` with the leaver, so it passes over such a skill when a
  // member is removed.
  skills.add(idris, {
    name: "Discount approval",
    description: "Check a discount against the team's limits, and draft the request if it needs approval.",
    createdAt: daysAgo(61),
    updatedAt: daysAgo(9),
    ownerId: null,
    sharedAt: daysAgo(60),
    body: `# Discount approval

| Discount | Term | Who approves |
| --- | --- | --- |
| Up to 10% | Any | The seller |
| Up to 20% | 24 months or more | Idris |
| Above 20% | 36 months | Finance |

- Ask what the customer gives in return: term, seats or a reference
- If it needs approval, draft a request of three lines with the list price, the offer and the reason`,
  })
  // The only one of the five that starts disabled. It sets neither `ownerId` nor `sharedAt`, which
  // leaves both to `skills.add`.
  skills.add(mara, {
    name: "Renewal risk check",
    description: "Score a renewal on usage, sponsor and open issues.",
    createdAt: daysAgo(40),
    updatedAt: daysAgo(21),
    enabled: false,
    body: `# Renewal risk check

Rate each as green, amber or red, with one line of evidence:

- Seats in use, compared with seats bought
- Whether our sponsor is still in the role
- Support issues open for more than a week`,
  })
  skills.add(mara, {
    name: "Discovery call prep",
    description: "Use before a first call to plan the questions.",
    createdAt: daysAgo(26),
    updatedAt: daysAgo(6),
    ownerId: null,
    sharedAt: daysAgo(20),
    body: `# Discovery call prep

Before the call, give me:

- Who is attending and what each of them owns
- How they handle this today, as far as we know
- Three questions that would show what doing nothing costs them`,
  })
  // Shared and updated at the same moment, less than a day ago, although it was created twelve
  // days ago.
  skills.add(idris, {
    name: "Security review answers",
    description: "Answer a customer's security questions in our approved wording.",
    createdAt: daysAgo(12),
    updatedAt: daysAgo(0.2),
    ownerId: null,
    sharedAt: daysAgo(0.2),
    body: `# Security review answers

- Data stays in the region that the customer chose, encrypted at rest and in transit
- Only named support engineers can read it, and every access is logged
- It is deleted 30 days after a contract ends

Never guess. Collect every other question in a list for Idris.`,
  })
  skills.add(mara, {
    name: "Follow-up email",
    description: "Use after a call to draft the follow-up in my voice.",
    createdAt: daysAgo(5),
    updatedAt: daysAgo(2),
    body: `# Follow-up email

Write it the way I would, in under **120 words**:

1. Thank them for one specific thing they said
2. List what we agreed, each with an owner and a date
3. End with a single question

Never open with "I hope this finds you well".`,
  })
}
