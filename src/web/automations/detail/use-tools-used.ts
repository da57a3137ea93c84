/*
 * Reads which connectors and skills an automation's runs have used, and reads again when another
 * run or attempt has ended. The last ended run is worked out from the summaries on show and those
 * read from the server. An effect compares it with the end that the data already covers and
 * refreshes on a new one.
 */
import { useEffect, useMemo, useRef } from "react"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import { useManagedSkills } from "#web/skills/data/skill-queries.ts"
import { readStatus, UNDER_AUTOMATIONS_KEYS } from "../client/automation-queries.ts"
import { useAutomationSummaries, useServerAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { type LastEndedRun, lastEndedRunOf, nextToolsUsedCoverage } from "./tools-used-coverage.ts"

/** Not cached after its last reader, because the runs that end in the meantime would go unnoticed. */
export const toolsUsedAtom = (id: AutomationId) =>
  ApiClient.query(AutomationsGroup, "listToolsUsed", { path: { id }, ...UNDER_AUTOMATIONS_KEYS })

/** What the runs have used, each once. A skill that is no longer in the library has no id. */
export const useToolsUsed = (automationId: AutomationId) => {
  const read = useQuery(toolsUsedAtom(automationId))
  const { skills } = useManagedSkills()
  const shown = useAutomationSummaries().summaries
  const server = useServerAutomationSummaries()
  // lastEndedRunOf can build a new object on each call, so the memo keeps the effect below from
  // running after every render.
  const latest = useMemo(() => lastEndedRunOf(shown, server, automationId), [shown, server, automationId])

  const { data, refresh } = read
  // A ref, because recording the coverage needs no render. It holds the id too, so that one
  // automation's coverage isn't applied to another.
  const coverage = useRef<{ readonly automationId: AutomationId; readonly covered: LastEndedRun | undefined }>(null)
  useEffect(() => {
    // Undefined on the first run and after a change of id, so the end found then counts as covered
    // and causes no refresh.
    const held = coverage.current?.automationId === automationId ? coverage.current.covered : undefined
    const { covered, reread } = nextToolsUsedCoverage(held, latest)
    coverage.current = { automationId, covered }
    if (reread) refresh()
  }, [automationId, latest, refresh])

  // A Set made from undefined is empty, so both lists are empty before the data arrives, and
  // loaded tells that from a true empty result. Order of first use in the data is kept: a, b, a
  // becomes a, b.
  return {
    connectors: [...new Set(data?.connectors)],
    skills: [...new Set(data?.skills)].map((name) => ({ name, id: skills.find((skill) => skill.name === name)?.id })),
    loaded: data !== undefined,
    ...readStatus(read),
  }
}
