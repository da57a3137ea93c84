import { type ReactNode, useEffect, useState } from "react"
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

/** A list whose removed cards fade and collapse, so that those below don't jump under the pointer. */
export const CardStack = ({ cards, label }: { readonly cards: Cards; readonly label: string }) => {
  const [drawn, setDrawn] = useState(cards)
  const shown = withLeaving(cards, drawn)
  if (shown.length !== drawn.length || shown.some((card, index) => card !== drawn[index])) setDrawn(shown)

  const isLeaving = (card: StackedCard) => !cards.includes(card)
  const leavingIds = idsOf(shown.filter(isLeaving))
  useEffect(() => {
    if (leavingIds === "") return
    const drop = () => setDrawn((held) => held.filter(({ id }) => !leavingIds.split(",").includes(id)))
    const timer = setTimeout(drop, LEAVE_MS)
    return () => clearTimeout(timer)
  }, [leavingIds])

  return (
    <ul aria-label={label}>
      {shown.map((card) => (
        <li
          key={card.id}
          aria-label={card.name}
          aria-hidden={isLeaving(card) || undefined}
          inert={isLeaving(card)}
          className={cn(
            "grid grid-cols-1 grid-rows-[1fr] pb-3 transition-[grid-template-rows,opacity,padding] duration-200",
            isLeaving(card) && "grid-rows-[0fr] overflow-hidden pb-0 opacity-0",
          )}
        >
          <div className="min-h-0">{card.card}</div>
        </li>
      ))}
    </ul>
  )
}
