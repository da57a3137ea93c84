/*
 * Lists templates as rows in which the switch creates, enables or disables an automation, and the
 * name opens that automation's page or, before there is one, the template's modal. A row finds its
 * automation in the summaries that all rows share. One that it has just created is held in the
 * row's own state until the summaries include it.
 */
import { Link } from "@tanstack/react-router"
import { useState } from "react"
import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Switch } from "#design-system/controls/switch.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { AutomationTemplate } from "#web/api/automations/automation-template.ts"
import type { Automation, AutomationSummary } from "#web/api/automations/automation.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { useAutomationMutations } from "../client/automation-mutations.ts"
import { useAutomationSwitch } from "../switch/use-automation-switch.tsx"
import type { SwitchResult } from "../switch/use-enabled-switch-write.ts"
import { LIST_CLASSES, ListSection, ROW_CLASSES, ROW_DETAIL_CLASSES, RowTile } from "./list-section.tsx"
import { newestFromTemplate, templateSwitchPayload } from "./template-rules.ts"

interface ListProps {
  /** With those that are being deleted. */
  readonly summaries: ReadonlyArray<AutomationSummary>
  /**
   * Automation ids. A row whose automation is among them is busy and locked.
   */
  readonly deleting: ReadonlySet<string>
  readonly isRefreshing: boolean
  readonly refresh: () => void
  readonly onOpenModal: (template: AutomationTemplate) => void
}

interface RowProps extends ListProps {
  readonly template: AutomationTemplate
}

/** The first switch creates the template's automation; later ones toggle it. */
const useTemplateSwitch = ({ template, summaries, deleting, isRefreshing, refresh }: RowProps) => {
  const { create, disable, enable } = useAutomationMutations()
  const { statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  // Held until the list has it, or the next switch would create a second one.
  const [created, setCreated] = useState<Automation | null>(null)
  // Setting state during render makes React render this component again at once. `created` is null
  // by then, so the condition fails and this can't loop.
  if (created && summaries.some(({ automation }) => automation.id === created.id)) setCreated(null)
  const automation = created ?? newestFromTemplate(template, summaries)

  const send = async (enabled: boolean): Promise<SwitchResult> => {
    if (automation) {
      const result = await (enabled ? enable : disable)(automation.id)
      // The held copy has to follow the toggle itself, as the list doesn't have it yet. When
      // nothing is held, null stays null and the list remains the source.
      if (result.ok) setCreated((held) => held && { ...held, enabled })
      return result
    }
    // All summaries go in, so the new name is also compared with automations that are being
    // deleted.
    const payload = templateSwitchPayload(template, summaries, (id) => statusByProvider(id).connected)
    // Nothing is sent for a template that needs the editor first, and the switch gets a failed
    // result.
    if (!payload) return { ok: false }
    const result = await create(payload)
    if (result.ok) setCreated(result.automation)
    return result
  }

  const isOn = automation?.enabled ?? false
  const isDeleting = automation !== undefined && deleting.has(automation.id)
  // The connectors of a new automation depend on the connection statuses, so the first switch
  // waits until these are confirmed. An existing automation can be toggled without them.
  const isLocked = isDeleting || (!automation && statusUnconfirmed)
  // Only a value from the list is passed on. While a created automation is held, there is none.
  const enabled = created ? undefined : automation?.enabled
  const { name } = template
  const { pending, toggle } = useAutomationSwitch({ name, isOn, isLocked, enabled, isRefreshing, refresh, send })
  // Unconfirmed statuses disable the switch but don't make the row busy, so its name can still
  // open the modal.
  return { automation, isOn, isBusy: pending || isDeleting, isDisabled: pending || isLocked, toggle }
}

/** Its pseudo-element covers the row, because the switch can't be inside a link or a button. */
const NAME_CLASSES =
  "block max-w-full truncate text-start type-button leading-5 outline-hidden after:absolute after:inset-0 after:rounded focus-visible:after:ring-2 focus-visible:after:ring-ring focus-visible:after:ring-inset"

const TemplateRow = (props: RowProps) => {
  const { onOpenModal, template } = props
  const { automation, isBusy, isDisabled, isOn, toggle } = useTemplateSwitch(props)
  return (
    <li className={cn(ROW_CLASSES, "relative", !isBusy && "hover:bg-secondary-hover")}>
      <RowTile icon="ph:sparkle" />
      <div className="min-w-0 flex-1">
        {automation ? (
          <Link
            to="/automations/$automationId"
            params={{ automationId: automation.id }}
            disabled={isBusy}
            className={NAME_CLASSES}
          >
            {template.name}
          </Link>
        ) : (
          <button type="button" disabled={isBusy} className={NAME_CLASSES} onClick={() => onOpenModal(template)}>
            {template.name}
          </button>
        )}
        <p className={ROW_DETAIL_CLASSES}>{template.description}</p>
      </div>
      <Switch
        aria-label={template.name}
        className="relative"
        checked={isOn}
        disabled={isDisabled}
        // A new automation's row moves the templates down, and with them another one's switch under the pointer.
        onClick={(event) => event.detail > 1 && event.preventDefault()}
        onCheckedChange={toggle}
      />
    </li>
  )
}

interface Props extends ListProps {
  readonly templates: ReadonlyArray<AutomationTemplate>
}

/**
 * Gives false for an empty list, which React renders as nothing, so no heading is left standing
 * alone.
 */
export const TemplatesSection = ({ templates, ...list }: Props) =>
  templates.length > 0 && (
    <ListSection title={`From ${PRODUCT_NAME}`} count={templates.length}>
      <ul className={LIST_CLASSES}>
        {templates.map((template) => (
          <TemplateRow key={template.id} template={template} {...list} />
        ))}
      </ul>
    </ListSection>
  )
