import { useState } from "react"
import type { ContextItem } from "#web/api/context/context-item.ts"

type DialogKind = "move" | "remove"

/** The confirmation that is asked for an item. It keeps its target while it fades, and goes when the item does. */
export const useContextItemDialog = (items: ReadonlyArray<ContextItem>) => {
  const [state, setState] = useState<{ readonly kind: DialogKind; readonly id: string; readonly open: boolean } | null>(
    null,
  )
  const item = items.find(({ id, inherited }) => id === state?.id && !inherited)
  if (state && !item) setState(null)
  return {
    target: state && item ? { kind: state.kind, item } : null,
    ask: (kind: DialogKind, { id }: ContextItem): void => setState({ kind, id, open: true }),
    dialogProps: {
      open: state?.open ?? false,
      onOpenChange: (open: boolean): void => setState(state && { ...state, open }),
    },
  }
}
