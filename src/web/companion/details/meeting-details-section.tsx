import type { ReactNode } from "react"
import { InitialsAvatar } from "#design-system/content/initials-avatar.tsx"
import { Badge } from "#design-system/status/badge.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { attendeeDisplayName, isBotParticipant, isCurrentUserParticipant } from "./attendees.ts"
import { descriptionPlainText } from "./description-plain-text.ts"

const ROLE_LABELS: Partial<Record<LiveParticipant["role"], string>> = { seller: "Seller", buyer: "Buyer" }

interface AttendeeRowProps {
  readonly participant: LiveParticipant
  readonly displayName: string | null
  /** Follows the name in brackets. */
  readonly note: "you" | "host" | null
}

export const AttendeeRow = ({ displayName, note, participant }: AttendeeRowProps) => {
  const name = displayName ?? "Unknown"
  const suffix = note ? ` (${note})` : ""
  const email = participant.email?.trim()
  const role = ROLE_LABELS[participant.role]
  const hasLeft = participant.status === "departed"
  return (
    <li data-testid={`attendee-row-${participant.providerId}`} className="flex items-center gap-3 py-1.5">
      <InitialsAvatar name={displayName} email={email} className={cn(hasLeft && "bg-plate text-muted-foreground")} />
      <div className="min-w-0 flex-1">
        <p
          data-testid="attendee-name"
          title={name + suffix}
          className={cn("truncate type-button leading-5", hasLeft ? "text-muted-foreground" : "text-foreground")}
        >
          {name}
          {note && <span className="font-normal text-muted-foreground">{suffix}</span>}
        </p>
        {email && (
          <p title={email} className="truncate type-helper text-muted-foreground">
            {email}
          </p>
        )}
      </div>
      {role && <Badge variant="secondary">{role}</Badge>}
    </li>
  )
}

export const NoAttendees = () => <p className="type-helper text-muted-foreground">No attendee data for this call.</p>

export const DetailsGroup = ({ children, title }: { readonly children: ReactNode; readonly title: string }) => (
  <section>
    <h3 className="mb-2 type-label text-muted-foreground">{title}</h3>
    {children}
  </section>
)

export interface MeetingDetailsSectionProps {
  readonly participants: ReadonlyArray<LiveParticipant>
  readonly isLoading?: boolean | undefined
  /** As the calendar has it: HTML or text. */
  readonly description?: string | null | undefined
  readonly currentUserEmail: string | null
  readonly currentUserName?: string | null | undefined
  readonly botDisplayName?: string | null | undefined
}

export const MeetingDetailsSection = ({
  participants,
  isLoading = false,
  description,
  currentUserEmail,
  currentUserName = null,
  botDisplayName,
}: MeetingDetailsSectionProps) => {
  const people = participants.filter((participant) => !isBotParticipant(participant, botDisplayName))
  const text = descriptionPlainText(description ?? "")
  return (
    <div className="flex flex-col gap-6">
      <DetailsGroup title="Attendees">
        {people.length > 0 ? (
          <ul>
            {people.map((participant) => {
              const isYou = isCurrentUserParticipant(participant, currentUserEmail, currentUserName)
              return (
                <AttendeeRow
                  key={participant.providerId}
                  participant={participant}
                  displayName={attendeeDisplayName({ ...participant, isYou, currentUserName })}
                  note={isYou ? "you" : null}
                />
              )
            })}
          </ul>
        ) : isLoading ? (
          <Spinner size="sm" label="Loading attendees" />
        ) : (
          <NoAttendees />
        )}
      </DetailsGroup>
      {text !== "" && (
        <DetailsGroup title="Description">
          <p className="type-helper wrap-anywhere whitespace-pre-line text-foreground">{text}</p>
        </DetailsGroup>
      )}
    </div>
  )
}
