import { Effect } from "effect"
import { OrganizationId, UserId } from "#contract/common/identifiers.ts"
import { makeAssistantStore } from "./assistant/assistant-store.ts"
import { startAssistant } from "./assistant/start-assistant.ts"
import { makeAutomationStore } from "./automations/automation-store.ts"
import { startAutomations } from "./automations/start-automations.ts"
import { makeCalendarStore } from "./calendar/calendar-store.ts"
import { startCalendar } from "./calendar/start-calendar.ts"
import { makeCallStore } from "./calls/call-store.ts"
import { startCalls } from "./calls/start-calls.ts"
import { makeChatStore } from "./chat/chat-store.ts"
import { startChat } from "./chat/start-chat.ts"
import { makeCompanionStore } from "./companion/companion-store.ts"
import { startCompanion } from "./companion/start-companion.ts"
import { seedConnectors } from "./connectors/connector-seed.ts"
import { makeConnectorStore } from "./connectors/connector-store.ts"
import { makeConsentStore } from "./connectors/consent-store.ts"
import { makeContextStore } from "./context/context-store.ts"
import { startContext } from "./context/start-context.ts"
import { makeReportStore } from "./desktop/report-store.ts"
import { makeEvents } from "./events.ts"
import { makeAgendaStore } from "./library/agenda-store.ts"
import { makeLibraryStore } from "./library/library-store.ts"
import { startLibrary } from "./library/start-library.ts"
import { makeOnboardingStore } from "./onboarding/onboarding-store.ts"
import { makePeopleStore, type Person } from "./people/people-store.ts"
import { makePreferenceStore } from "./preferences/preference-store.ts"
import { makePersonalityStore } from "./settings/personality-store.ts"
import { startSettings } from "./settings/start-settings.ts"
import { makeUsageStore } from "./settings/usage-store.ts"
import { makeSkillStore } from "./skills/skill-store.ts"
import { startSkills } from "./skills/start-skills.ts"
import { startTeam } from "./team/start-team.ts"
import { makeTeamStore } from "./team/team-store.ts"
import { makePracticeCallStore } from "./threads/practice-call-store.ts"
import { seedThreads } from "./threads/thread-seed.ts"
import { makeThreadStore } from "./threads/thread-store.ts"
import { makeWorkspaceStore } from "./threads/workspace-store.ts"
import { makeTimers } from "./timers.ts"

const ONBOARDED_AT = "2026-03-02T09:00:00.000Z"
const HALVORN = OrganizationId.make("8d1f6f5e-1f0c-4f64-9b1f-5a3d6d6c0a01")

const person = (name: string, id: string, onboarded = true): Person => {
  const email = `${name.split(" ")[0]!.toLowerCase()}@halvorn.example`
  return {
    id: UserId.make(id),
    organizationId: HALVORN,
    name,
    email,
    providerUserId: `google-oauth2|${id}`,
    onboardingCompletedAt: onboarded ? ONBOARDED_AT : null,
  }
}

/** The team that exists at every start of the local backend: a seller, her manager and a new colleague. */
export const MARA = person("Mara Whitlock", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a01")
export const IDRIS = person("Idris Bell", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a02")
export const SUNNIVA = person("Sunniva Roth", "4b7a2c1e-6f0d-4a55-8a2b-0c9f1e2d3a03", false)

const seeded = { mara: MARA, idris: IDRIS, sunniva: SUNNIVA }
export type SeededPeople = typeof seeded

/** The backend's entire state, kept in memory. Writes are visible in the next read and on the event streams. */
export const makeWorld = (now: () => number, isFlagOn: (flag: string) => boolean = () => false) => {
  const { eventsTo, on, publish } = makeEvents()
  const { after, stop } = makeTimers()
  const deps = { now, publish, after }
  const people = makePeopleStore(deps, [MARA, IDRIS, SUNNIVA])
  const threads = makeThreadStore(deps)
  const world = {
    now,
    /** The value that the pages get from the flag service. */
    isFlagOn,
    after,
    stop,
    on,
    eventsTo,
    /** Publishes an event without a change of state. */
    send: (message: Parameters<typeof publish>[0]) => Effect.sync(() => publish(message)),
    /** Requests from older desktop apps are refused with 426. */
    minimumDesktopVersion: null as string | null,
    people,
    threads,
    practiceCalls: makePracticeCallStore(),
    workspaces: makeWorkspaceStore(deps, threads),
    calendar: makeCalendarStore(deps, people.byId),
    connectors: makeConnectorStore(deps),
    consents: makeConsentStore(deps),
    preferences: makePreferenceStore(),
    calls: makeCallStore(deps, people.byId),
    reports: makeReportStore(),
    chat: makeChatStore(deps),
    library: makeLibraryStore(deps),
    agendas: makeAgendaStore(deps),
    context: makeContextStore(deps),
    skills: makeSkillStore(deps),
    assistant: makeAssistantStore(deps),
    companion: makeCompanionStore(deps),
    automations: makeAutomationStore(deps),
    personality: makePersonalityStore(deps),
    usage: makeUsageStore(deps),
    team: makeTeamStore(deps),
    onboarding: makeOnboardingStore(),
  }

  world.people.admins.add(IDRIS.id)
  seedThreads(world, MARA.id, now())
  seedConnectors(world.connectors, MARA, IDRIS)
  const settledIn = {
    onboardingAckAt: ONBOARDED_AT,
    consentCardAckAt: ONBOARDED_AT,
    migrationCompletedAt: ONBOARDED_AT,
  }
  // Shows the pill beside the main window too, so that a new user sees it without closing the window.
  world.preferences.changeSettings(MARA.id, {
    ...settledIn,
    recordingMode: "notetaker",
    pillAlwaysVisibleEnabled: true,
  })
  world.preferences.changeSettings(IDRIS.id, { ...settledIn, recordingMode: "call_participant" })

  // Each module adds its seed data and subscribes to the others' events. Later ones may use the seed data of earlier
  // ones.
  startChat(world, seeded)
  startCalendar(world, seeded)
  startCalls(world, seeded)
  startSkills(world, seeded)
  startLibrary(world, seeded)
  startContext(world, seeded)
  startAssistant(world, seeded)
  startSettings(world, seeded)
  startCompanion(world, seeded)
  startAutomations(world, seeded)
  startTeam(world, seeded)
  return world
}
export type World = ReturnType<typeof makeWorld>
