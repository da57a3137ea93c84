import { useEffect, useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { findIcon } from "#design-system/icons/icon-registry.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { cn } from "#design-system/styles/cn.ts"
import {
  ACTION_CARD_COMPLETED_EVENT,
  ACTION_CARD_DISMISSED_EVENT,
  ACTION_CARD_PRESENTED_EVENT,
  ASSIST_SUCCEEDED_EVENT,
} from "#web/api/actions/action-events.ts"
import type { ActionCardAction } from "#web/api/actions/action-records.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { IconTile } from "#web/library/artifacts/icon-tile.tsx"
import { CARD_ENTRANCE } from "#web/library/cards/card-classes.ts"
import { CARD_WIDTH, CardRegion, TEXT_BUTTON } from "../card-parts.tsx"
import { useReportOnce } from "../use-report-once.ts"
import { canonicalCtaLabel, ctaProgressLabel, mapActionIcon } from "./action-card-labels.ts"
import { LinkActionList, type LinkActionListProps } from "./link-action-list.tsx"

export const CTA_CLICK_GUARD_MS = 2000

/**
 * Whether this card's button was pressed: until the host's `loading` has come and gone, or for a moment if it never
 * comes. `loading` is the same for every card of a thread, so it can't tell which one is at work.
 */
const usePressed = (loading: boolean) => {
  const [isPressed, setPressed] = useState(false)
  const [wasLoading, setWasLoading] = useState(loading)
  if (loading !== wasLoading) {
    setWasLoading(loading)
    if (!loading) setPressed(false)
  }
  useEffect(() => {
    if (!isPressed || loading) return
    const timer = setTimeout(() => setPressed(false), CTA_CLICK_GUARD_MS)
    return () => clearTimeout(timer)
  }, [isPressed, loading])
  return { isPressed, press: () => setPressed(true) }
}

/** The backend may name an icon that isn't bundled, which would leave a hole. */
const ActionIcon = ({ name, className }: { readonly name: string; readonly className?: string }) => {
  const icon = mapActionIcon(name)
  return <Icon icon={findIcon(icon) ? icon : "ph:sparkle"} className={className} />
}

interface ActionCardProps extends LinkActionListProps {
  readonly action: ActionCardAction
  readonly onAction?: ((ctaAction: string) => void) | undefined
  readonly onDismiss?: (() => void) | undefined
  readonly loading?: boolean | undefined
}

const PendingActionCard = ({ action, onAction, onDismiss, loading = false, ...linkProps }: ActionCardProps) => {
  const { assistId, ctaAction, ctaLabel, dismissLabel, explanation, icon, items, title } = action
  const { disabled = false } = linkProps
  const { isPressed, press } = usePressed(loading)
  const about = assistId ? { assist_id: assistId } : {}
  useReportOnce("action_card", assistId, () => getAnalytics().trackEvent(ACTION_CARD_PRESENTED_EVENT, about))

  const act = () => {
    if (isPressed) return
    press()
    // An action without a name of its own is the text of the message that it sends, and stays here.
    const named = /^\w+$/.test(ctaAction) ? { cta_action: ctaAction } : {}
    getAnalytics().trackEvent(ACTION_CARD_COMPLETED_EVENT, { ...about, ...named })
    if (assistId) getAnalytics().trackEvent(ASSIST_SUCCEEDED_EVENT, { ...about, assist_type: "action_card" })
    onAction?.(ctaAction)
  }

  const isWorking = loading && isPressed
  const cta = (
    <Button className="max-w-full" disabled={disabled || loading} aria-busy={isWorking} onClick={act}>
      {isWorking ? <Spinner size="sm" className="text-current" /> : <ActionIcon name={icon} />}
      <span dir="auto" className="truncate leading-5">
        {isWorking ? ctaProgressLabel(ctaLabel) : canonicalCtaLabel(ctaLabel)}
      </span>
    </Button>
  )

  return (
    <div className={cn(CARD_WIDTH, "flex flex-col items-start gap-2 wrap-anywhere")}>
      {items?.length ? (
        <CardRegion label={title} className={cn("max-w-md", CARD_ENTRANCE)}>
          <div className="flex gap-3">
            <IconTile>
              <ActionIcon name={icon} />
            </IconTile>
            <div className="min-w-0">
              <p dir="auto" className="type-button leading-5">
                {title}
              </p>
              <p dir="auto" className="type-helper text-muted-foreground">
                {explanation}
              </p>
            </div>
          </div>
          <ul className="mb-1 flex flex-col gap-2">
            {items.map((item) => (
              <li key={item.text} className="flex gap-3 type-helper">
                <ActionIcon name={item.icon} className="mx-2 mt-0.5 text-muted-foreground" />
                <bdi>{item.text}</bdi>
              </li>
            ))}
          </ul>
          {cta}
          <LinkActionList {...linkProps} />
        </CardRegion>
      ) : (
        <>
          {cta}
          <p dir="auto" className="type-helper text-muted-foreground">
            {explanation}
          </p>
          <LinkActionList {...linkProps} />
        </>
      )}
      {dismissLabel && onDismiss && (
        <button
          type="button"
          dir="auto"
          disabled={disabled}
          className={cn(TEXT_BUTTON, "text-muted-foreground hover:text-foreground")}
          onClick={() => {
            getAnalytics().trackEvent(ACTION_CARD_DISMISSED_EVENT, about)
            onDismiss()
          }}
        >
          {dismissLabel}
        </button>
      )}
    </div>
  )
}

/** Offers one thing to do, such as connecting the calendar. The host carries it out. */
export const ActionCard = (props: ActionCardProps) => {
  const { status, title } = props.action
  if (status === "dismissed") return null
  if (status === "pending") return <PendingActionCard {...props} />
  return (
    <p className="flex w-fit items-center gap-2 rounded-br-24 bg-pill-plate px-3 py-1.5 type-helper wrap-anywhere text-muted-foreground">
      <Icon icon="ph:check" />
      <bdi>{title}</bdi>
    </p>
  )
}
