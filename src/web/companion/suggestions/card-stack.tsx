import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from "react"
import { cn } from "#design-system/styles/cn.ts"

const LEAVE_MS = 200

export interface StackedCard {
  readonly id: string
  /** The list item's accessible name. */
  readonly name: string
  readonly card: ReactNode
}

type Cards = ReadonlyArray<StackedCard>

/** The cards, and among them those that were drawn before and are gone, each ahead of the card that followed it. */
const withLeaving = (cards: Cards, drawn: Cards): Cards =>
  drawn.reduceRight((all, card, index) => {
    if (all.some(({ id }) => id === card.id)) return all
    const next = all.findIndex(({ id }) => id === drawn[index + 1]?.id)
    return all.toSpliced(next === -1 ? all.length : next, 0, card)
  }, cards)

const idsOf = (cards: Cards) => cards.map(({ id }) => id).join()

/** To the card that takes the place of the one that leaves with the focus, else to the empty list. */
const passFocusOn = (list: HTMLElement): void => {
  const focused = document.activeElement
  const leaving = focused?.closest("li[inert]")
  if (!focused || !leaving || !list.contains(leaving)) return
  const items = [...list.children]
  const isStaying = (item: Element) => !item.matches("[inert]")
  const place = items.indexOf(leaving)
  const heir = items.slice(place).find(isStaying) ?? items.slice(0, place).findLast(isStaying) ?? list
  if (!(heir instanceof HTMLElement)) return
  heir.tabIndex = -1
  // With the mouse, no focus ring appears on another card.
  heir.focus({ preventScroll: true, focusVisible: focused.matches(":focus-visible") })
}

/** A list whose removed cards fade and collapse, so that those below don't jump under the pointer. */
export const CardStack = ({ cards, label }: { readonly cards: Cards; readonly label: string }) => {
  const [drawn, setDrawn] = useState(cards)
  const shown = withLeaving(cards, drawn)
  if (shown.length !== drawn.length || shown.some((card, index) => card !== drawn[index])) setDrawn(shown)

  const isLeaving = (card: StackedCard) => !cards.includes(card)
  const leavingIds = idsOf(shown.filter(isLeaving))
  const list = useRef<HTMLUListElement>(null)
  useLayoutEffect(() => {
    if (leavingIds !== "" && list.current) passFocusOn(list.current)
  }, [leavingIds])
  useEffect(() => {
    if (leavingIds === "") return
    const drop = () => setDrawn((held) => held.filter(({ id }) => !leavingIds.split(",").includes(id)))
    const timer = setTimeout(drop, LEAVE_MS)
    return () => clearTimeout(timer)
  }, [leavingIds])

  return (
    <ul ref={list} aria-label={label} className="outline-hidden">
      {shown.map((card) => (
        <li
          key={card.id}
          aria-label={card.name}
          aria-hidden={isLeaving(card) || undefined}
          inert={isLeaving(card)}
          className={cn(
            "group/card grid grid-cols-1 grid-rows-[1fr] pb-3 transition-[grid-template-rows,opacity,padding] duration-200 outline-hidden",
            isLeaving(card) && "grid-rows-[0fr] overflow-hidden pb-0 opacity-0",
          )}
        >
          <div className="min-h-0 rounded ring-ring group-focus-visible/card:ring-2">{card.card}</div>
        </li>
      ))}
    </ul>
  )
}
