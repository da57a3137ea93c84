/**
 * Puts a step's title as the h1 above one muted paragraph of plain text.
 */
interface Props {
  readonly title: string
  readonly children: string
}

export const StepHeading = ({ children, title }: Props) => (
  <div>
    <h1 className="type-greeting text-balance">{title}</h1>
    <p className="mt-2 type-body text-pretty text-muted-foreground">{children}</p>
  </div>
)
