/*
 * Puts a Share button on a library entry and opens its share dialog. The open state lives here,
 * and the dialog reports its own closing back through `onOpenChange`. The copy button is built
 * here as well and passed in as the footer action, which the dialog may leave out.
 */
import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import type { LibraryEntry } from "#web/api/library/library-entry.ts"
import { dialogOnDemand } from "#web/base/code-on-demand.tsx"
import { AccessIcon } from "../entry-views/entry-icons.tsx"
import { CopyShareLinkButton } from "./copy-share-link-button.tsx"

/**
 * The dynamic import keeps the dialog's code out of this module's static imports.
 */
const ShareEntryDialog = dialogOnDemand(async () => (await import("./share-entry-dialog.tsx")).ShareEntryDialog)

export const EntryShareButton = ({ entry: { access, name, ref } }: { readonly entry: LibraryEntry }) => {
  const [open, setOpen] = useState(false)
  return (
    <>
      <Button variant="secondary" className="px-3" aria-haspopup="dialog" onClick={() => setOpen(true)}>
        <AccessIcon access={access} decorative />
        <span className="@max-md:sr-only">Share</span>
      </Button>
      <ShareEntryDialog
        entryRef={ref}
        name={name}
        access={access}
        open={open}
        onOpenChange={setOpen}
        footerAction={<CopyShareLinkButton entryRef={ref} access={access} />}
      />
    </>
  )
}
