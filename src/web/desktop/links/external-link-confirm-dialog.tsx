import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Button } from "#design-system/controls/button.tsx"
import { onFirstClick } from "#design-system/controls/on-first-click.ts"
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogFooter,
  DialogHeader,
  DialogTitle,
} from "#design-system/dialogs/dialog.tsx"
import { splitUrlApex } from "./url-apex.ts"

interface Props {
  readonly open: boolean
  readonly url: string
  readonly onOpenLink: () => void
  readonly onCancel: () => void
}

export const ExternalLinkConfirmDialog = ({ open, url, onOpenLink, onCancel }: Props) => {
  const { beforeApex, apex, afterApex } = splitUrlApex(url)
  return (
    <Dialog open={open} onOpenChange={onCancel}>
      {/* On the topmost layer, because the download link of "Update required" is asked about too. */}
      <DialogContent layer="force-upgrade" className="sm:max-w-[480px]">
        <DialogHeader>
          <DialogTitle className="font-semibold">Open this external link?</DialogTitle>
          <DialogDescription>
            {`${PRODUCT_NAME} doesn't recognize this site. Check the address before you\u00a0continue.`}
          </DialogDescription>
        </DialogHeader>
        <p
          data-testid="external-link-url"
          dir="ltr"
          className="type-helper rounded border border-border-subtle bg-muted px-3 py-2.5 font-mono break-all text-muted-foreground"
        >
          {beforeApex}
          {/* Kept on one line: half a domain reads like another one. */}
          <strong data-testid="external-link-apex" className="inline-block font-bold text-foreground">
            {apex}
          </strong>
          {afterApex}
        </p>
        <DialogFooter className="mt-2">
          {/* By the second click of a double click the next link is shown already, and nobody has read it. */}
          <Button type="button" variant="ghost" onClick={onFirstClick(onCancel)}>
            Cancel
          </Button>
          <Button type="button" onClick={onFirstClick(onOpenLink)}>
            Open link
          </Button>
        </DialogFooter>
      </DialogContent>
    </Dialog>
  )
}
