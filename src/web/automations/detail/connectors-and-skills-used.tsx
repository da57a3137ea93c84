/*
 * Lists the connectors and skills that an automation's runs have used, as chips that open the
 * connector's detail or the skill's page. One read feeds both lists, so they share its loading
 * state, failure and retry. A failure with nothing loaded replaces both sections with one error,
 * while a failure after a load keeps the chips and adds a notice.
 */
import { useNavigate } from "@tanstack/react-router"
import { Button } from "#design-system/controls/button.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import { connectorProviderLabel } from "#web/api/connectors/connector-provider.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { SKILL_ROUTE } from "#web/skills/skill-path.ts"
import { RefreshFailedNotice } from "../load-states.tsx"
import { DetailSection, NoneYet } from "./detail-section.tsx"
import { useToolsUsed } from "./use-tools-used.ts"

interface ChipsProps {
  /** One without an id has nothing to open. */
  readonly chips: ReadonlyArray<{ readonly name: string; readonly id: string | undefined }>
  /**
   * Gets a real id only, since the chip checks for one before calling.
   */
  readonly onOpen: (id: string) => void
}

/**
 * Names are the React keys, so they must differ within a list. A chip without an id is disabled,
 * and the check in its click handler also narrows the id to a string for onOpen.
 */
const UsedChips = ({ chips, onOpen }: ChipsProps) =>
  chips.length === 0 ? (
    <NoneYet />
  ) : (
    <ul className="flex max-w-full flex-wrap gap-2">
      {chips.map(({ id, name }) => (
        <li key={name} className="flex min-w-0">
          <Button variant="secondary" size="sm" className="min-w-0" disabled={!id} onClick={() => id && onOpen(id)}>
            <span className="truncate leading-5">{name}</span>
          </Button>
        </li>
      ))}
    </ul>
  )

export const ConnectorsAndSkillsUsed = ({ automationId }: { readonly automationId: AutomationId }) => {
  const { connectors, failed, isLoading, loaded, retry, skills } = useToolsUsed(automationId)
  const { openConnectorDetail } = useSettingsModalActions()
  const navigate = useNavigate()

  // The alert stands under the connectors heading alone but speaks for the skills as well, because
  // the same read failed for both.
  if (failed && !loaded) {
    return (
      <DetailSection title="Connectors used">
        <div role="alert" className="flex flex-col items-start gap-2">
          <p className="type-helper text-muted-foreground">Couldn't load connectors and skills used</p>
          <Button variant="secondary" size="sm" onClick={retry}>
            Try again
          </Button>
        </div>
      </DetailSection>
    )
  }
  // The refresh notice is placed in the first section only, so that one failed read isn't reported
  // twice. Connector ids get their labels here, whereas skills arrive with a name and perhaps no
  // id.
  return (
    <>
      <DetailSection title="Connectors used">
        {isLoading ? (
          <Spinner size="sm" label="Loading connectors used" className="my-0.5" />
        ) : (
          <UsedChips
            chips={connectors.map((id) => ({ id, name: connectorProviderLabel(id) }))}
            onOpen={openConnectorDetail}
          />
        )}
        {failed && <RefreshFailedNotice onRetry={retry} />}
      </DetailSection>
      <DetailSection title="Skills used">
        {isLoading ? (
          <Spinner size="sm" label="Loading skills used" className="my-0.5" />
        ) : (
          <UsedChips
            chips={skills}
            onOpen={(skillId) => logRejection(navigate({ to: SKILL_ROUTE, params: { skillId } }))}
          />
        )}
      </DetailSection>
    </>
  )
}
