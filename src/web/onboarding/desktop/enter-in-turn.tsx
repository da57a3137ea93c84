import { Children, type ReactNode } from "react"

interface Props {
  readonly firstAfter: number
  readonly every: number
  /** The duration of each fade. All times are in seconds. */
  readonly lasts: number
  readonly children: ReactNode
}

/** Fades the elements of a page in, one after the other. */
export const EnterInTurn = ({ children, every, firstAfter, lasts }: Props) =>
  Children.map(children, (child, index) => (
    <div
      className="animate-fade-rise [--rise:8px]"
      style={{ animationDelay: `${firstAfter + index * every}s`, animationDuration: `${lasts}s` }}
    >
      {child}
    </div>
  ))
