import { useState } from "react"
import { parseHttpUrl } from "#contract/common/url.ts"
import type { ContextItem } from "#web/api/context/context-item.ts"

/** An uploaded item opens as a preview, which closes when the item leaves the list; a connector's opens in its own app. */
export const useContextItemOpen = (
  items: ReadonlyArray<ContextItem>,
  report: (title: string, description: string) => void,
) => {
  const [preview, setPreview] = useState<{ readonly id: string; readonly isOpen: boolean } | null>(null)
  const item = items.find(({ id }) => id === preview?.id)
  if (preview && !item) setPreview(null)

  const handleOpen = ({ filename, id, origin }: ContextItem): void => {
    if (origin.kind === "uploaded") return setPreview({ id, isOpen: true })
    if (parseHttpUrl(origin.sourceUrl)) return void window.open(origin.sourceUrl, "_blank", "noopener,noreferrer")
    console.error("Blocked opening unsafe context item URL", { id, url: origin.sourceUrl })
    report(`Couldn't open "${filename}"`, "The link looks unsafe.")
  }

  return {
    openItem: preview?.isOpen ? (item ?? null) : null,
    /** The item whose preview was closed last. */
    closedItemId: preview?.isOpen === false ? preview.id : null,
    handleOpen,
    close: (): void => setPreview(preview && { ...preview, isOpen: false }),
  }
}
