import { RegistryContext, useAtomValue } from "@effect/atom-react"
import { useNavigate } from "@tanstack/react-router"
import { Equal } from "effect"
import { use, useState } from "react"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import type { AutomationValidationReason } from "#web/api/automations/automation-errors.ts"
import type { AutomationId } from "#web/api/automations/automation-ids.ts"
import type { AutomationChange, AutomationCreate } from "#web/api/automations/automation-requests.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { useOnceGone } from "#web/base/dialogs/use-once-gone.ts"
import type { PendingDialog } from "#web/base/dialogs/use-pending-dialog.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { useDataSourceConnections } from "#web/connectors/data-sources/use-data-source-connections.ts"
import { type Saved, useAutomationMutations } from "../client/automation-mutations.ts"
import type { AutomationWriteError } from "../client/automation-write-error.ts"
import { useEventTypes } from "../client/use-event-types.ts"
import { useAutomationSummaries } from "../summaries/use-automation-summaries.ts"
import { isNameTaken } from "./automation-names.ts"
import {
  automationChangePatch,
  automationCreatePayload,
  hasTriggerChanged,
  INLINE_AUTOMATION_REASONS,
} from "./form-requests.ts"
import {
  type AutomationFormMode,
  type AutomationFormState,
  type ConnectorChoice,
  initialForm,
  keepConnectors,
  templateConnectors,
  withConnector,
  withRequired,
} from "./form-state.ts"
import { keptFormAtom } from "./kept-form.ts"
import { isTimingInBounds } from "./trigger-timing.ts"

const SAVE_FAILED = { variant: "error", title: "Couldn't save the automation" } as const

const DRAFT_KEPT = "What you wrote is still in the editor."

export interface AutomationFormOptions {
  readonly mode: AutomationFormMode
  readonly submit: Pick<PendingDialog, "pending" | "start">
  readonly onClose: () => void
}

/** Sends the form, and keeps what the backend refused. Forgets the draft once it is saved. */
const useSaving = ({ mode, onClose, submit }: AutomationFormOptions, forgetDraft: () => void) => {
  const registry = use(RegistryContext)
  const mutations = useAutomationMutations()
  const navigate = useNavigate()
  const { showToast } = useGlobalToast()
  const [reason, setReason] = useState<AutomationValidationReason | null>(null)
  const [refusedConnectors, setRefusedConnectors] = useState<ReadonlyArray<string>>([])
  const [isSaved, setSaved] = useState(false)
  const onceGone = useOnceGone()

  const refuse = ({ reason, refused }: AutomationWriteError, sent: ReadonlyArray<string> = []) => {
    if (!INLINE_AUTOMATION_REASONS.has(reason)) return showToast(SAVE_FAILED)
    setReason(reason)
    if (reason === "connector_not_connected") setRefusedConnectors(refused.length > 0 ? refused : sent)
  }

  const send = (request: Promise<Saved>, onAnswer: (result: Saved) => void) => {
    setReason(null)
    const sent = registry.get(keptFormAtom(mode))
    void request.then(
      submit.start(
        (result: Saved) => {
          setSaved(result.ok)
          if (result.ok) onceGone(forgetDraft)
          onAnswer(result)
        },
        (result) => {
          // The user may have opened the form again and typed on.
          if (result.ok && Equal.equals(registry.get(keptFormAtom(mode)), sent)) forgetDraft()
          showToast(
            result.ok ? { title: `Saved ${result.automation.name}` } : { ...SAVE_FAILED, description: DRAFT_KEPT },
          )
        },
      ),
    )
  }

  return {
    reason,
    refusedConnectors,
    isSaved,
    clearReason: () => setReason(null),
    clearRefusedConnectors: () => setRefusedConnectors([]),

    create: (payload: AutomationCreate) =>
      send(mutations.create(payload), (result) => {
        const { connectors, templateId, trigger } = payload
        if (!result.ok) return refuse(result, connectors)
        getAnalytics().trackEvent("automations.ui.created", {
          ...(templateId !== undefined && { templateId }),
          triggerKind: trigger.kind,
          connectors,
        })
        onClose()
        const params = { automationId: result.automation.id }
        logRejection(navigate({ to: "/automations/$automationId", params }), "Automation modal")
      }),

    change: (id: AutomationId, patch: AutomationChange) => {
      if (Object.keys(patch).length === 0) {
        onceGone(forgetDraft)
        return onClose()
      }
      send(mutations.change(id, patch), (result) => {
        if (!result.ok && result.error !== "AutomationsNotFound") return refuse(result, patch.connectors)
        onClose()
        if (!result.ok) showToast({ ...SAVE_FAILED, description: "It was deleted." })
      })
    },
  }
}

export const useAutomationForm = (options: AutomationFormOptions) => {
  const { mode, submit } = options
  const current = mode.kind === "edit" ? mode.automation : null
  const { existing } = useAutomationSummaries()
  const events = useEventTypes()
  const { statusByProvider, statusUnconfirmed } = useDataSourceConnections()
  const registry = use(RegistryContext)
  const keptAtom = keptFormAtom(mode)
  const kept = useAtomValue(keptAtom)
  const forgetDraft = () => registry.set(keptAtom, null)
  const saving = useSaving(options, forgetDraft)
  const onceGone = useOnceGone()
  const isConnected = (id: string) => statusByProvider(id).connected

  // Compared with the automation as it was opened, so that an untouched field doesn't undo a change made elsewhere.
  // The two connector lists must fit each other, so a choice among them is compared with the current ones.
  const [opened] = useState(kept?.opened ?? current)
  const [initial] = useState(() => initialForm(opened ? { kind: "edit", automation: opened } : mode, existing))
  const { form: draft, hasChosen } = kept ?? { form: initial, hasChosen: false }
  // A template's connectors follow the connection statuses until the user makes a choice among them.
  const isSuggesting = mode.kind === "template" && !hasChosen
  const form = isSuggesting ? { ...draft, ...templateConnectors(mode.template, isConnected) } : draft
  const edited =
    opened && current && hasChosen
      ? { ...opened, connectors: current.connectors, requiredConnectors: current.requiredConnectors ?? [] }
      : opened

  const change = (fields: Partial<AutomationFormState>, isChoice = false) => {
    registry.update(keptAtom, (held) => {
      const changed = { ...(held?.form ?? initial), ...fields }
      const hasMadeChoice = isChoice || (held?.hasChosen ?? false)
      return Equal.equals(changed, initial) && !hasMadeChoice
        ? null
        : { form: changed, hasChosen: hasMadeChoice, opened }
    })
    saving.clearReason()
  }
  const chooseConnectors = (choice: ConnectorChoice) => {
    change(choice, true)
  }

  const saveAction = (): (() => void) | null => {
    if (edited) {
      const patch = automationChangePatch(form, edited, events.eventTypes)
      return patch && (() => saving.change(edited.id, patch))
    }
    if (statusUnconfirmed) return null
    const payload = automationCreatePayload({ ...form, ...keepConnectors(form, isConnected) }, events.eventTypes)
    return payload && (() => saving.create(payload))
  }

  // A saved form is still on screen while its dialog fades: it mustn't be sent twice, nor find its own name taken.
  const isLocked = submit.pending || saving.isSaved
  const others = isLocked ? [] : existing.filter(({ automation }) => automation.id !== edited?.id)
  const { reason } = saving

  return {
    form,
    events,
    isLocked,
    reason,
    refusedConnectors: saving.refusedConnectors,
    heldConnectors: current ? [...new Set([initial, current, form].flatMap(({ connectors }) => connectors))] : [],
    isNameRefused: reason === "name_taken" || isNameTaken(form.name.trim(), others),
    isTimingRefused:
      reason === "trigger_bounds" || (!isTimingInBounds(form.timing) && (!edited || hasTriggerChanged(form, edited))),
    /** Null while the form can't be saved. */
    save: isLocked ? null : saveAction(),
    hasUnsavedDraft: kept !== null,
    discard: (): void => {
      onceGone(forgetDraft)
      options.onClose()
    },
    change: (fields: Partial<AutomationFormState>): void => change(fields),
    chooseEventType: (eventType: string) =>
      change({ eventType, filter: eventType === initial.eventType ? initial.filter : {} }),
    switchConnector: (id: string, isOn: boolean) => {
      chooseConnectors(withConnector(form, id, isOn))
      saving.clearRefusedConnectors()
    },
    requireConnector: (id: string, isRequired: boolean) => chooseConnectors(withRequired(form, id, isRequired)),
  }
}
