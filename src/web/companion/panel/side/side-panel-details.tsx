import type { LiveParticipant } from "#web/api/calls/live-participant.ts"
import { AttendeeRow, DetailsGroup, NoAttendees } from "../../details/meeting-details-section.tsx"

export interface SidePanelDetailsProps {
  readonly participants?: ReadonlyArray<LiveParticipant> | undefined
  /** Names to list while there are no participants. */
  readonly attendees?: ReadonlyArray<string> | undefined
  readonly description?: string | undefined
  readonly agenda?: ReadonlyArray<string> | undefined
}

const NONE: ReadonlyArray<never> = []

const Lines = ({ className = "", lines }: { readonly className?: string; readonly lines: ReadonlyArray<string> }) => (
  <ul className={`space-y-1 type-helper wrap-anywhere ${className}`}>
    {lines.map((line) => (
      <li key={line}>{line}</li>
    ))}
  </ul>
)

export const SidePanelDetails = ({
  participants = NONE,
  attendees = NONE,
  description = "",
  agenda = NONE,
}: SidePanelDetailsProps) => (
  <div className="flex animate-fade-in flex-col gap-6 p-6">
    <DetailsGroup title="Attendees">
      {participants.length > 0 ? (
        <ul>
          {participants.map((participant) => (
            <AttendeeRow
              key={participant.providerId}
              participant={participant}
              displayName={participant.name?.trim() || null}
              note={participant.isHost ? "host" : null}
            />
          ))}
        </ul>
      ) : attendees.length > 0 ? (
        <Lines lines={attendees} />
      ) : (
        <NoAttendees />
      )}
    </DetailsGroup>
    {(description !== "" || agenda.length > 0) && (
      <DetailsGroup title="Description">
        <p className="type-helper wrap-anywhere whitespace-pre-line">{description}</p>
        {agenda.length > 0 && <Lines lines={agenda} className="mt-2 list-disc pl-5" />}
      </DetailsGroup>
    )}
  </div>
)
