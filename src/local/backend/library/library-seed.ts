import { randomUUID } from "node:crypto"
import { DAY_MINUTES, MINUTE_MS } from "../time.ts"
import type { SeededPeople, World } from "../world.ts"
import type { NewArtifact } from "./library-store.ts"
import * as texts from "./seed-texts.ts"

interface SeededArtifact extends Omit<NewArtifact, "ownerId"> {
  readonly minutesAgo: number
  /** The title of the seeded thread that it was written in. */
  readonly thread?: string
}

const SITE_VISIT = "Tindral: site visit"
const SITE_VISIT_THREAD = "Follow-up to Tindral after the site visit"
const SITE_VISIT_MINUTES_AGO = DAY_MINUTES + 60
const SECURITY_THREAD = "Prep for security call"

const ARTIFACTS: ReadonlyArray<SeededArtifact> = [
  { name: "Ostrel Health: security answers", text: texts.SECURITY_ANSWERS, minutesAgo: 6, thread: SECURITY_THREAD },
  { name: "Vessim Freight: rollout plan", text: texts.PILOT_PLAN, minutesAgo: 40, thread: "Vessim Freight: pilot" },
  {
    name: "Pellowby renewal offer",
    text: texts.RENEWAL_TERMS,
    format: "pdf",
    minutesAgo: 60,
    thread: "Pellowby renewal terms",
  },
  {
    name: "Open deals this quarter",
    text: texts.PIPELINE_QUERY,
    format: "code",
    minutesAgo: 900,
    thread: "Q1 pipeline review",
  },
  { name: "Halvorn on one page", text: texts.ONE_PAGER, format: "html", minutesAgo: 4 * DAY_MINUTES },
  {
    name: "Call prep skill",
    text: texts.CALL_PREP_SKILL,
    format: null,
    sourceType: "skill",
    minutesAgo: 4 * DAY_MINUTES + 30,
  },
]

const seedAgendas = ({ agendas }: World, { mara }: SeededPeople, seeding: Seeding): void => {
  const [security, siteVisit] = [seeding.threadIdOf(SECURITY_THREAD), seeding.threadIdOf(SITE_VISIT_THREAD)]
  if (security) {
    agendas.save({
      ownerId: mara.id,
      threadId: security,
      createdAt: seeding.ago(8),
      title: "Ostrel Health: security questions",
      topics: [
        { text: "Their security review", kind: "ask", items: ["Who signs it off", "When it ends"] },
        { text: "Our answers", items: ["Where the data is kept", "Who can read it", "Deletion after the contract"] },
        { text: "A date for the pilot", kind: "decide" },
      ],
    })
  }
  if (!siteVisit) return
  const createdAt = seeding.ago(SITE_VISIT_MINUTES_AGO + 90)
  const agenda = agendas.save({
    ownerId: mara.id,
    threadId: siteVisit,
    createdAt,
    title: SITE_VISIT,
    topics: [
      { text: "How they plan today", kind: "ask", items: ["Tools and people", "What goes wrong"] },
      { text: "Who decides", kind: "ask" },
      { text: "Budget and timing", kind: "ask", items: ["This year's budget", "A start before winter"] },
    ],
  })
  const [planning, deciders] = agenda.topics
  agendas.markCovered(agenda, planning!.id)
  agendas.markCovered(agenda, planning!.items[0]!.id, "A spreadsheet; two people from five in the morning")
  agendas.markCovered(agenda, planning!.items[1]!.id, "A sick driver costs an hour, twice a week in winter")
  agendas.markCovered(agenda, deciders!.id, "Jonas and his sister, who runs the finances")
  agendas.finalize(agenda)
  const endedAt = seeding.ago(SITE_VISIT_MINUTES_AGO + 2)
  Object.assign(agenda, { changedAt: endedAt, finalizedAt: endedAt })
}

const seedingOf = ({ now, threads }: World) => ({
  ago: (minutes: number) => now() - minutes * MINUTE_MS,
  threadIdOf: (title: string | undefined) => threads.all.find((thread) => thread.title === title)?.id ?? null,
})
type Seeding = ReturnType<typeof seedingOf>

/** Some entries of each type for Mara, and a guide that Idris has shared with her. */
export const seedLibrary = (world: World, people: SeededPeople): void => {
  const { library } = world
  const { idris, mara } = people
  const seeding = seedingOf(world)
  const { ago, threadIdOf } = seeding

  for (const { minutesAgo, thread, ...fields } of ARTIFACTS) {
    library.addArtifact({ ...fields, ownerId: mara.id, threadId: threadIdOf(thread), createdAt: ago(minutesAgo) })
  }

  const call = { id: randomUUID(), ownerId: mara.id, threadId: threadIdOf(SITE_VISIT_THREAD), title: SITE_VISIT }
  library.addCallArtifact(call, "transcript", texts.SITE_VISIT_TRANSCRIPT, ago(SITE_VISIT_MINUTES_AGO + 1))
  library.addCallArtifact(call, "summary", texts.SITE_VISIT_SUMMARY, ago(SITE_VISIT_MINUTES_AGO))
  seedAgendas(world, people, seeding)

  const guide = library.addArtifact({
    ownerId: idris.id,
    name: "Answering pricing objections",
    text: texts.PRICING_GUIDE,
    createdAt: ago(3 * DAY_MINUTES),
  })
  library.share(guide, idris, { inviteeIds: [mara.id] }, ago(180))
}
