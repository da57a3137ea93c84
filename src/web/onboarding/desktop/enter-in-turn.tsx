import { Children, type ReactNode } from "react"

interface Props {
  readonly firstAfter: number
  readonly every: number
  /** How long each takes. All are in seconds. */
  readonly lasts: number
  readonly children: ReactNode
}

/** The elements of a page come in one after the other. */
export const EnterInTurn = ({ children, every, firstAfter, lasts }: Props) =>
  Children.map(children, (child, index) => (
    <div
      className="animate-fade-rise [--rise:8px]"
      style={{ animationDelay: `${firstAfter + index * every}s`, animationDuration: `${lasts}s` }}
    >
      {child}
    </div>
  ))
