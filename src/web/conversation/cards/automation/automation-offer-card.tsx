/*
 * Connects the automation card to the backend: a press sends the card's action, and the result
 * becomes a local resolution that the view shows until the message's data catches up. The state of
 * a press is kept in an atom outside the component, under a key made from the thread, the message
 * and the automation. If the request gives no clear answer, the stored message is read to find out
 * whether the action took effect. Until both ids are known, and while a request is in flight, the
 * view gets no press handler.
 */
import { useAtom } from "@effect/atom-react"
import { Atom } from "effect/reactivity"
import { MessageId, ThreadId } from "#contract/common/identifiers.ts"
import type { EntityCardAction, EntityCardResolution } from "#web/api/actions/action-records.ts"
import { AutomationId } from "#web/api/automations/automation-ids.ts"
import { AutomationsGroup } from "#web/api/automations/automations-group.ts"
import { ApiClient } from "#web/api/client/api-client.ts"
import { useWrite } from "#web/api/hooks/use-write.ts"
import { sendOrConfirm } from "#web/api/hooks/write.ts"
import { UNDER_AUTOMATIONS_KEYS } from "#web/automations/client/automation-queries.ts"
import { errorTagOf } from "#web/base/error-tag.ts"
import { connectorDisplay } from "#web/connectors/vocabulary/connector-display.ts"
import { CONNECTORS_SECTION } from "#web/settings/section-ids.ts"
import { useSettingsModalActions } from "#web/settings/settings-modal-state.ts"
import { readStoredCards } from "../../engine/agent-requests.ts"
import type { AutomationCardButton } from "./automation-card-rules.ts"
import { AutomationOfferView } from "./automation-card-views.tsx"

interface CardState {
  readonly inFlight: boolean
  /**
   * Null before a press, during one and after a failure, so the view falls back to what the
   * message says.
   */
  readonly resolution: EntityCardResolution | null
}

const UNTOUCHED: CardState = { inFlight: false, resolution: null }

/** Outlives the card for a moment, so that a remount doesn't offer an action again that the message doesn't show yet. */
const cardStateAtom = Atom.family((_cardKey: string) => Atom.setIdleTTL(Atom.make(UNTOUCHED), "1 minute"))

const cardAction = ApiClient.mutation(AutomationsGroup, "cardAction")

interface AutomationOfferCardProps {
  readonly action: EntityCardAction
  readonly threadId?: string | undefined
  readonly messageId?: string | undefined
}

/** Offers an automation, or manages one that the user has. */
export const AutomationOfferCard = ({ action, threadId, messageId }: AutomationOfferCardProps) => {
  const { automationId, mode, templateId, title } = action
  // An offer has no automation yet, so its key uses the template, or the title if there is none:
  // for example "t1:m1:crm-note".
  const [state, setState] = useAtom(cardStateAtom(`${threadId}:${messageId}:${automationId ?? templateId ?? title}`))
  const { openSettings } = useSettingsModalActions()

  // Only for an existing automation does "not found" mean that it was deleted. For an offer the
  // same error counts as an ordinary failure, with its toast.
  const wasDeleted = (error: unknown) => mode === "existing" && errorTagOf(error) === "AutomationsNotFound"
  // The ids are asserted to be present, which holds because press is handed to the view only when
  // both are. The button is passed along to the confirmation and the toast, as each needs to know
  // what was attempted.
  const write = useWrite(
    (button: AutomationCardButton) =>
      sendOrConfirm(
        () =>
          cardAction({
            payload: {
              threadId: ThreadId.make(threadId!),
              messageId: MessageId.make(messageId!),
              action: button.action,
              ...(templateId && { templateId }),
              ...(automationId && { automationId: AutomationId.make(automationId) }),
            },
            ...UNDER_AUTOMATIONS_KEYS,
          }),
        async () => {
          // The action counts as done if the message holds a card with this title that has reached
          // the resolution the button aims for.
          const cards = await readStoredCards(threadId!, messageId!)
          return cards.some(
            (card) => card.type === "entity_card" && card.title === title && card.resolution === button.resolution,
          )
        },
      ),
    { failureToast: (error, { verb }) => (wasDeleted(error) ? null : `Couldn't ${verb} ${title}`) },
  )

  const press = async (button: AutomationCardButton) => {
    // Set before the request goes out, so the next render takes the handler away and a second
    // click sends nothing.
    setState({ inFlight: true, resolution: null })
    // Success shows the button's resolution. A failure frees the buttons again, except that a
    // vanished automation shows as deleted; an abandoned result changes nothing.
    const result = await write.run(button)
    if (result.ok) setState({ inFlight: false, resolution: button.resolution })
    else if (!result.isAbandoned) setState({ inFlight: false, resolution: wasDeleted(result.error) ? "deleted" : null })
  }

  return (
    <AutomationOfferView
      action={action}
      localResolution={state.resolution}
      displayOf={connectorDisplay}
      onPress={threadId && messageId && !state.inFlight ? (button) => void press(button) : undefined}
      onOpenConnectors={() => openSettings(CONNECTORS_SECTION)}
    />
  )
}
