import { Effect } from "effect"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { callersOwn } from "../../ownership.ts"
import { serve } from "../../serving.ts"
import type { StoredAutomation } from "../automation-store.ts"
import { changeAutomation, createAutomation, deleteAutomation, setAutomationEnabled } from "../automation-writes.ts"
import { eventTypesFor } from "../event-types.ts"
import { openSubjectsOf, upcomingRunsOf } from "../subjects.ts"
import { summaryOf } from "../summary.ts"
import { TEMPLATES } from "../templates.ts"
import { notFound, ownAutomation } from "./own-automations.ts"

export const automationHandlers = serve(AutomationsGroup, ({ world }) => {
  const { automations, people } = world
  const withOwn =
    <A>(answer: (automation: StoredAutomation) => A) =>
    ({ params }: { readonly params: { readonly id: string } }) =>
      Effect.map(ownAutomation(world, params.id), answer)
  const eventTypes = Effect.map(people.caller, (person) => eventTypesFor(world, person))

  return {
    listTemplates: () => Effect.succeed(TEMPLATES),
    listEventTypes: () => eventTypes,
    getEventType: Effect.fnUntraced(function* ({ params }) {
      return (yield* eventTypes).find(({ eventType }) => eventType === params.eventType) ?? (yield* notFound)
    }),
    listAutomations: () =>
      Effect.map(callersOwn(automations.all), (own) => own.map((automation) => summaryOf(world, automation))),
    createAutomation: ({ payload: { source: _source, ...fields } }) =>
      Effect.flatMap(people.caller, (person) => createAutomation(world, person, fields)),
    changeAutomation: ({ params, payload }) =>
      Effect.flatMap(ownAutomation(world, params.id), (automation) => changeAutomation(world, automation, payload)),
    getAutomation: withOwn((automation) => summaryOf(world, automation)),
    enableAutomation: withOwn((automation) => setAutomationEnabled(world, automation, true)),
    disableAutomation: withOwn((automation) => setAutomationEnabled(world, automation, false)),
    removeAutomation: withOwn((automation) => deleteAutomation(world, automation)),
    markAutomationOpened: withOwn(automations.markOpened),
    pinAutomation: withOwn((automation) => automations.setPinned(automation, true)),
    unpinAutomation: withOwn((automation) => automations.setPinned(automation, false)),
    listUpcoming: withOwn((automation) => upcomingRunsOf(world, automation)),
    listSubjectChoices: withOwn((automation) =>
      openSubjectsOf(world, automation).map(({ meeting, subjectAt }) => ({
        reference: meeting.id,
        label: meeting.title,
        subjectAt,
      })),
    ),
    listToolsUsed: withOwn((automation) => {
      const runs = automations.runsOf(automation)
      return {
        connectors: [...new Set(runs.flatMap(({ connectorsUsed }) => connectorsUsed))],
        skills: [...new Set(runs.flatMap(({ skillsUsed }) => skillsUsed))],
      }
    }),
  }
})
