import { type NavigateOptions, useNavigate } from "@tanstack/react-router"
import { useEffect, useEffectEvent, useId, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { RadioGroup, RadioGroupItem } from "#design-system/controls/radio-group.tsx"
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useRereadOnFocus } from "#web/api/hooks/use-reread-on-focus.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { logRejection } from "#web/base/log-rejection.ts"
import { teamDescription } from "./discovery-texts.ts"
import { JoiningTermsCard } from "./joining-terms-card.tsx"
import { type OfferedTeam, useDiscoveredTeams } from "./use-discovered-teams.ts"
import { useRequestToJoin } from "./use-request-to-join.ts"

const COLUMN = "m-auto flex w-full max-w-md flex-col gap-6 px-5 py-10"

interface ChoiceProps {
  readonly teams: ReadonlyArray<OfferedTeam>
  readonly onLeave: () => void
}

const TeamChoice = ({ teams, onLeave }: ChoiceProps) => {
  const { showToast } = useGlobalToast()
  const { askAgainAfterOf, requestToJoin, stateOf } = useRequestToJoin()
  const [chosenId, setChosenId] = useState("")
  const chosen = teams.find(({ organizationId }) => organizationId === chosenId)
  const cardId = useId()

  const trackShown = useEffectEvent(() =>
    getAnalytics().trackEvent("team_discovery.shown", { teamCount: teams.length }),
  )
  useEffect(() => trackShown(), [])

  const continueAlone = () => {
    getAnalytics().trackEvent("team_discovery.continued_alone")
    showToast({ variant: "info", title: "You can join a team later." })
    onLeave()
  }

  return (
    <div className={COLUMN}>
      <h1 className="type-greeting text-balance">Your team may already be here</h1>
      <RadioGroup label="Choose a team to ask to join" value={chosenId} onValueChange={setChosenId}>
        {teams.map((team) => (
          <RadioGroupItem
            key={team.organizationId}
            value={team.organizationId}
            label={team.displayText}
            description={teamDescription(team)}
            aria-controls={team === chosen ? cardId : undefined}
            className="rounded border border-border p-4 wrap-anywhere transition-colors hover:bg-secondary-hover has-aria-checked:border-control-border has-aria-checked:bg-secondary-hover [&_label]:after:absolute [&_label]:after:inset-0 [&>button]:relative [&>button]:z-1"
          />
        ))}
      </RadioGroup>
      {chosen && (
        <JoiningTermsCard
          key={chosen.organizationId}
          id={cardId}
          teamName={chosen.displayText}
          state={stateOf(chosen.organizationId)}
          askAgainAfter={askAgainAfterOf(chosen.organizationId)}
          onRequest={() => void requestToJoin(chosen.organizationId)}
        />
      )}
      <Button variant="secondary" onClick={continueAlone}>
        Continue on my own
      </Button>
    </div>
  )
}

/** `landing` is where the user goes next. Back doesn't lead to this page again. */
export const TeamDiscoveryPage = ({ landing }: { readonly landing: NavigateOptions }) => {
  const { isLoading, refresh, teams } = useDiscoveredTeams()
  // An admin may have let the user in meanwhile.
  useRereadOnFocus(refresh)
  const navigate = useNavigate()
  const leave = () => logRejection(navigate({ ...landing, replace: true }))

  const hasNothingToOffer = !isLoading && teams.length === 0
  const skip = useEffectEvent(leave)
  useEffect(() => {
    if (hasNothingToOffer) skip()
  }, [hasNothingToOffer])

  if (hasNothingToOffer) return null
  if (!isLoading) return <TeamChoice teams={teams} onLeave={leave} />
  return (
    <output aria-label="Loading teams" className={COLUMN}>
      <Skeleton className="h-9 w-4/5" />
      <Skeleton className="h-19" />
      <Skeleton className="h-8" />
    </output>
  )
}
