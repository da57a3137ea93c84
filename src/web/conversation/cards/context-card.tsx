import type { ContextCardAction } from "#web/api/actions/action-records.ts"
import { CardRegion, FieldList } from "./card-parts.tsx"

/** A few facts that the reply rests on. */
export const ContextCard = ({ action: { fields, title } }: { readonly action: ContextCardAction }) => (
  <CardRegion label={title}>
    <h2 dir="auto" className="type-button leading-5">
      {title}
    </h2>
    <FieldList fields={fields} />
  </CardRegion>
)
