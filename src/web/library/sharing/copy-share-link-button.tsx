/*
 * Turns an entry's share link into a button that copies it. `useEntryShareLink` supplies the link,
 * and the button stays disabled until that hook has either a link or a failure. A click passes the
 * link to `copyToClipboard`, whose two callbacks choose the toast and decide whether the field is
 * shown.
 */
import { useState } from "react"
import { Button } from "#design-system/controls/button.tsx"
import { TextField } from "#design-system/fields/text-field.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { useGlobalToast } from "#design-system/toasts/use-global-toast.ts"
import { useQuery } from "#web/api/hooks/use-query.ts"
import type { AccessSummary } from "#web/api/library/entry-access.ts"
import type { EntryRef } from "#web/api/library/entry-ref.ts"
import { getAnalytics } from "#web/base/analytics/analytics.ts"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { entryAccessQuery } from "./use-artifact-access.ts"
import { useEntryShareLink } from "./use-share-link.ts"

const COPY_FAILED = { variant: "error", title: "Couldn't copy link" } as const

interface CopyShareLinkButtonProps {
  readonly entryRef: EntryRef
  readonly access: AccessSummary
}

/** When the clipboard can't be written, the link is shown in a field to be copied by hand. */
export const CopyShareLinkButton = ({ entryRef, access }: CopyShareLinkButtonProps) => {
  const { failed, retry, url } = useEntryShareLink(entryRef)
  // Until the policy has loaded, the label falls back to the `access` prop and the tracked mode to
  // "invited".
  const policy = useQuery(entryAccessQuery(entryRef)).data
  const { showToast } = useGlobalToast()
  const [showsField, setShowsField] = useState(false)

  const onCopied = () => {
    // A field left open by an earlier refusal goes away once a copy succeeds.
    setShowsField(false)
    showToast({ variant: "success", title: "Link copied" })
    getAnalytics().trackEvent("artifact.link_copied", { mode: policy?.mode ?? "invited" })
  }
  const onRefused = () => {
    setShowsField(true)
    showToast(COPY_FAILED)
  }
  const copy = () => {
    if (url) return copyToClipboard(url, onCopied, onRefused)
    // Reached only after a failed fetch, since the button is otherwise disabled without a link.
    // This click reports the failure and asks for the link again; copying it takes another click.
    showToast(COPY_FAILED)
    retry()
  }

  return (
    <>
      <Button type="button" variant="outline" className="px-3 max-sm:w-full" disabled={!url && !failed} onClick={copy}>
        <Icon icon="ph:link" />
        {(policy?.summary ?? access) === "only_you" ? "Copy private link" : "Copy link"}
      </Button>
      {showsField && url && (
        <TextField
          label="Share link"
          hideLabel
          readOnly
          value={url}
          className="w-full"
          onFocus={({ target }) => target.select()}
        />
      )}
    </>
  )
}
