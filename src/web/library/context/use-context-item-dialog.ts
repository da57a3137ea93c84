import { useState } from "react"
import type { ContextItem } from "#web/api/context/context-item.ts"

type DialogKind = "move" | "remove"

/** The open confirmation dialog and its item, which is kept during the fade-out. It closes when the item is removed. */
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
