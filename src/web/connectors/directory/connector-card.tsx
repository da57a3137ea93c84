/*
 * Renders one connector of the directory from its card model, with connectorCardView deciding
 * which controls appear. A direct connector gets icon buttons and perhaps a capability button,
 * whose actions run through start; a gated one gets setup or approval buttons, or the inline
 * approval card in their place. The article element is the fallback for the focus whenever a
 * pressed control is about to be disabled or removed. The busy state comes from the round-trip
 * hook and blocks a second start while the user is away at the provider.
 */
import { type MouseEvent, useCallback, useId, useRef, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { FieldNote } from "#design-system/fields/field-note.tsx"
import { Card } from "#design-system/layout/card.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { ApprovalBadge } from "../approval/approval-badge.tsx"
import { ORG_APPROVAL_BRANCH_LABELS, writeOrgApprovalBranch } from "../approval/approval-rules.ts"
import { OrgApprovalCard } from "../approval/org-approval-card.tsx"
import type { ConnectorCardModel, ConnectorGate } from "../cards/connector-card-model.ts"
import { ConnectorTile } from "../detail/connector-parts.tsx"
import { useRoundTripBusy } from "../oauth/use-round-trip-busy.ts"
import { connectorCardView } from "./card-view.ts"
import { ClampedText } from "./clamped-text.tsx"
import { ConnectorStatusBadges, IconAction } from "./connector-card-parts.tsx"

interface ActionsProps {
  readonly card: ConnectorCardModel
  readonly isBusy: boolean
  readonly start: (action: (() => void) | undefined) => void
}

/**
 * Derives the view from the card again instead of taking it as props; the derivation is pure, so
 * it agrees with the one in ConnectorCard. The gear ignores isBusy, so the details stay reachable
 * during a connection attempt.
 */
const ConnectorCardActions = ({ card, isBusy, start }: ActionsProps) => {
  const { disabled = false, name } = card
  const { direct, showConnect, showDetail, showReconnect } = connectorCardView(card)
  return (
    <div className="-my-1.5 -mr-1.5 flex gap-1">
      {card.isVerifying && <Spinner size="sm" className="m-2" />}
      {showConnect && (
        <IconAction
          icon="ph:plus"
          label={`Connect ${name}`}
          variant="outline"
          disabled={disabled || isBusy}
          onClick={() => start(direct?.onConnect)}
        />
      )}
      {showReconnect && (
        <IconAction
          icon="ph:arrow-clockwise"
          label={`Reconnect ${name}`}
          disabled={disabled || isBusy}
          onClick={() => start(direct?.onReconnect)}
        />
      )}
      {showDetail && (
        <IconAction
          icon="ph:gear"
          label={`${name} ${card.state === "connected" ? "settings" : "connection options"}`}
          className="text-muted-foreground"
          disabled={disabled}
          onClick={() => card.onOpenDetail?.()}
        />
      )}
    </div>
  )
}

interface GateProps {
  readonly name: string
  readonly gate: ConnectorGate
  readonly disabled: boolean
  readonly onOpenApproval: () => void
}

/**
 * A gate for an organisation credential leads to its setup page. An approval gate offers two
 * branches, for those who must ask and for admins, and both open the same approval card.
 */
const GateActions = ({ name, gate, disabled, onOpenApproval }: GateProps) => (
  <div className="flex flex-wrap gap-2 self-center @max-xl:w-full">
    {gate.kind === "organization_credential" ? (
      <Button
        variant="outline"
        size="sm"
        aria-label={`Set up ${name}`}
        disabled={disabled}
        onClick={() => gate.onOpenSetup()}
      >
        Set up
      </Button>
    ) : (
      (["ask", "admin"] as const).map((branch) => (
        <Button
          key={branch}
          variant="outline"
          size="sm"
          aria-label={`${ORG_APPROVAL_BRANCH_LABELS[branch]} of ${name}`}
          disabled={disabled}
          onClick={() => {
            // The chosen branch is written before the approval card opens, so it is already stored
            // when that card first renders.
            writeOrgApprovalBranch(gate.provider, branch)
            onOpenApproval()
          }}
        >
          {ORG_APPROVAL_BRANCH_LABELS[branch]}
        </Button>
      ))
    )}
  </div>
)

/** Empty for a connector that was connected when its card appeared. */
const useConnectedAnnouncement = ({ name, state }: ConnectorCardModel): string => {
  // Remembers whether the connector was ever seen unconnected. A card that mounts as connected
  // starts with false and stays silent; one that goes from "not_connected" to "connected"
  // announces it. Since the memory is not reset, a later reconnection is announced too.
  const isConnected = state === "connected"
  const [wasDisconnected, setWasDisconnected] = useState(!isConnected)
  // Setting state during render is fine here because the condition turns false at once, so it
  // happens at most once per card.
  if (!isConnected && !wasDisconnected) setWasDisconnected(true)
  return isConnected && wasDisconnected ? `Connected to ${name}.` : ""
}

export const ConnectorCard = ({ card }: { readonly card: ConnectorCardModel }) => {
  const { disabled = false, name } = card
  const { capabilityAction, direct, gate, requestedDate, wholeCardOpens } = connectorCardView(card)
  const [isBusy, setBusy] = useRoundTripBusy()
  const [isApprovalOpen, setApprovalOpen] = useState(false)
  const announcement = useConnectedAnnouncement(card)
  const nameId = useId()

  // Its buttons give way to others when they have done their work, which would send the focus to the top of the page.
  const element = useRef<HTMLElement>(null)
  const keepFocus = () => element.current?.focus({ preventScroll: true })
  // The focus moves before the busy state disables the pressed button. The action is called
  // directly within the click, with nothing awaited before it, because browsers allow a popup only
  // then.
  const start = (action: (() => void) | undefined) => {
    keepFocus()
    setBusy(true)
    action?.()
  }
  /** The ref of the gate, which an admin's approval takes away, perhaps while the focus is in it. */
  const keepFocusOf = useCallback(
    (part: HTMLElement | null) => () => {
      // React calls the returned function as the ref detaches, while the part is still in the
      // document, so contains can still find the focus. The callback has to keep its identity: a
      // new one on each render would detach and attach again, and pull the focus out of a gate
      // that is still in use.
      if (part?.contains(document.activeElement)) element.current?.focus({ preventScroll: true })
    },
    [],
  )
  // Opening and going back each swap the pressed button for other content, so the focus is moved
  // first.
  const showApproval = (isOpen: boolean) => {
    keepFocus()
    setApprovalOpen(isOpen)
  }

  const isClickable = wholeCardOpens && !disabled
  const openFromCard = ({ target }: MouseEvent) => {
    // Clicks on inner buttons bubble up to the card. Without this test, the gear would call
    // onOpenDetail twice.
    if (!(target instanceof Element && target.closest("button"))) card.onOpenDetail?.()
  }
  // The open flag can outlast its gate. Once an approval removes the gate this becomes null,
  // whatever the flag says.
  const approval = isApprovalOpen && gate?.kind === "org_approval" ? gate : null

  // One wrapper holds both the gate's buttons and the approval card, so switching between them
  // does not detach its ref; only the end of the gate does. Its "contents" class keeps it out of
  // the layout. The output element is rendered even while empty, because screen readers announce
  // changes in a live region that already exists.
  return (
    <Card
      asChild
      className={cn(
        "relative flex flex-wrap content-start items-start gap-3 p-4 outline-hidden transition-colors",
        // With kerning, the browser takes seconds to break a word of thousands of letters.
        "[font-kerning:none]",
        gate && "col-span-full",
        isClickable && "cursor-pointer hover:border-border-strong",
      )}
      // A shortcut for the pointer: the keyboard has the card's own button.
      onClick={isClickable ? openFromCard : undefined}
    >
      <article ref={element} tabIndex={-1} aria-labelledby={nameId}>
        <ConnectorTile icon={card.icon} />
        <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
          <div className="flex w-full items-start gap-1">
            <div className="flex min-w-0 flex-1 flex-wrap items-center gap-x-2 gap-y-1">
              <p id={nameId} className="py-0.75 type-button wrap-anywhere">
                {name}
              </p>
              <ConnectorStatusBadges card={card} />
              {direct?.approvedByAdmin && <ApprovalBadge renderState="approved" requestedDate={null} />}
              {requestedDate && <ApprovalBadge renderState="waiting" requestedDate={requestedDate} />}
            </div>
            {direct && <ConnectorCardActions card={card} isBusy={isBusy} start={start} />}
          </div>
          <ClampedText text={card.helperText} />
          {gate?.kind === "organization_credential" && (
            <FieldNote className="wrap-anywhere">
              An admin of your {name} account needs to register Orvo as an app and add its credentials here
            </FieldNote>
          )}
          {capabilityAction && (
            <Button
              variant="outline"
              size="sm"
              // Or a click on the disabled button would land on the card.
              className="mt-2 disabled:pointer-events-auto"
              disabled={disabled || isBusy}
              onClick={() => start(capabilityAction.onEnable)}
            >
              {capabilityAction.label}
            </Button>
          )}
        </div>
        {gate && (
          <div ref={keepFocusOf} className="contents">
            {approval ? (
              <div className="w-full min-w-0 @xl:pl-13">
                <OrgApprovalCard
                  {...approval}
                  variant="inline"
                  providerLabel={name}
                  onBack={() => showApproval(false)}
                />
              </div>
            ) : (
              <GateActions name={name} gate={gate} disabled={disabled} onOpenApproval={() => showApproval(true)} />
            )}
          </div>
        )}
        <output className="sr-only">{announcement}</output>
      </article>
    </Card>
  )
}
