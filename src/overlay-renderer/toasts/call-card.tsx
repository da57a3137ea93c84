import { type MouseEvent, useRef, useState } from "react"
import { CALL_CARD_ACTION_LABEL, type CallCardActionId, type CallCardModel } from "#contract/overlay/call-card.ts"
import { cn } from "#design-system/styles/cn.ts"
import { Icon } from "#design-system/icons/icon.tsx"
import { MENU_PANEL_CLASSES, MENU_ROW_CLASSES } from "#design-system/menus/menu-classes.ts"
import { FOCUS_RING_INSET } from "#design-system/styles/shared-classes.ts"
import { OVERLAY_ICONS } from "../overlay-icons.ts"
import { TAKES_NO_FOCUS } from "../takes-no-focus.ts"
import { CALL_CARD_ROW_HEIGHT_PX, CallCardShell } from "./call-card-shell.tsx"
import { CardButton } from "./card-buttons.tsx"

const CALL_CARD_MENU_ITEM_HEIGHT_PX = 32
/** The gap above the menu and the menu's own padding. */
const MENU_CHROME_PX = 12

const surfaceMinHeightPx = (actionCount: number): number | undefined =>
  actionCount > 1 ? CALL_CARD_ROW_HEIGHT_PX + MENU_CHROME_PX + actionCount * CALL_CARD_MENU_ITEM_HEIGHT_PX : undefined

interface ActionMenuProps {
  readonly actions: CallCardModel["actions"]
  readonly onChoose: (actionId: CallCardActionId) => void
}

/** Not in a portal: the window takes clicks only on what lies inside the card's element. */
const ActionMenu = ({ actions, onChoose }: ActionMenuProps) => (
  <div
    role="menu"
    className={cn(
      MENU_PANEL_CLASSES,
      "absolute top-full right-0 z-dropdown mt-1 flex min-w-full animate-fade-in flex-col",
    )}
  >
    {actions.map((action) => (
      <button
        key={action}
        type="button"
        role="menuitem"
        className={cn(MENU_ROW_CLASSES, FOCUS_RING_INSET, "hover:bg-menu-highlight")}
        style={{ height: CALL_CARD_MENU_ITEM_HEIGHT_PX }}
        onClick={() => onChoose(action)}
        {...TAKES_NO_FOCUS}
      >
        {CALL_CARD_ACTION_LABEL[action]}
      </button>
    ))}
  </div>
)

interface CallCardProps {
  readonly card: CallCardModel
  readonly onAction: (actionId: CallCardActionId) => void
  readonly onDismiss: () => void
}

/** Offers what to do about a meeting: the first action as a button and, when there are more, all of them in a menu. */
export const CallCard = ({ card: { actions, subtitle, title }, onAction, onDismiss }: CallCardProps) => {
  const [isMenuOpen, setMenuOpen] = useState(false)
  const actionGroup = useRef<HTMLDivElement>(null)
  const [mainAction] = actions
  const hasMenu = actions.length > 1

  const choose = (action: CallCardActionId) => {
    setMenuOpen(false)
    onAction(action)
  }
  const closeMenuUnlessInGroup = ({ target }: MouseEvent) => {
    if (!(target instanceof Node && actionGroup.current?.contains(target))) setMenuOpen(false)
  }

  return (
    <CallCardShell
      title={title}
      subtitle={subtitle}
      minHeight={surfaceMinHeightPx(actions.length)}
      onCardClick={closeMenuUnlessInGroup}
      onDismiss={onDismiss}
    >
      <div ref={actionGroup} className="relative flex shrink-0">
        <CardButton className={cn(hasMenu && "rounded-r-none")} onClick={() => choose(mainAction)}>
          {CALL_CARD_ACTION_LABEL[mainAction]}
        </CardButton>
        {hasMenu && (
          <CardButton
            aria-label="More actions"
            aria-haspopup="menu"
            aria-expanded={isMenuOpen}
            className="rounded-l-none border-l-0 px-2 aria-expanded:bg-secondary"
            onClick={() => setMenuOpen(!isMenuOpen)}
          >
            <Icon icon={OVERLAY_ICONS.caretDown} />
          </CardButton>
        )}
        {hasMenu && isMenuOpen && <ActionMenu actions={actions} onChoose={choose} />}
      </div>
    </CallCardShell>
  )
}
