import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { requestAlertOf } from "./discovery-texts.ts"
import { canRequest, type RequestState } from "./use-request-to-join.ts"

interface Props {
  readonly id: string
  readonly teamName: string
  readonly state: RequestState
  readonly askAgainAfter: string | null
  readonly onRequest: () => void
}

export const JoiningTermsCard = ({ id, teamName, state, askAgainAfter, onRequest }: Props) => {
  const alert = requestAlertOf(state, teamName, askAgainAfter)
  return (
    <Card asChild className="flex flex-col gap-4 p-4">
      <section id={id} aria-label={`Joining terms for ${teamName}`}>
        <p className="type-helper text-pretty">
          If an admin approves your request, {teamName} owns what you create from then on. Your own work stays private
          to you.
        </p>
        {alert && <FieldNote isError>{alert}</FieldNote>}
        {state === "sent" && (
          <output className="flex items-center gap-2 type-helper">
            <Icon icon="ph:check-circle" className="text-success" />
            Your request was sent.
          </output>
        )}
        <Button disabled={!canRequest(state)} onClick={onRequest}>
          <span className="truncate">Ask to join {teamName}</span>
        </Button>
      </section>
    </Card>
  )
}
