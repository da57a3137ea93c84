import { Button } from "#design-system/controls/button.tsx"
import { Icon } from "#design-system/icons/icon.tsx"
import { copyToClipboard } from "#web/base/clipboard.ts"
import { useCopyWithRevert } from "#web/base/use-copy-with-revert.ts"

export const NumberedSteps = ({ steps }: { readonly steps: ReadonlyArray<string> }) => (
  <ol className="flex list-decimal flex-col gap-1 pl-5 type-helper wrap-anywhere marker:text-muted-foreground">
    {steps.map((step) => (
      <li key={step}>{step}</li>
    ))}
  </ol>
)

interface CopyableUrlProps {
  readonly url: string
  readonly onCopied?: () => void
  readonly onCopyFailed?: () => void
}

/** Shown whole, and selected by one click, for when the clipboard refuses. */
export const CopyableUrl = ({ url, onCopied, onCopyFailed }: CopyableUrlProps) => {
  const { copy, isCopied } = useCopyWithRevert(url, {
    copyFn: (text, onSuccess) => copyToClipboard(text, onSuccess, onCopyFailed),
    ...(onCopied && { onCopied }),
  })
  return (
    <div className="flex items-center gap-3 rounded bg-secondary-hover py-1.5 pr-1.5 pl-3">
      <span className="min-w-0 flex-1 type-helper break-all select-all">{url}</span>
      <Button type="button" variant="outline" size="sm" onClick={copy}>
        <Icon icon={isCopied ? "ph:check" : "ph:copy"} />
        Copy
      </Button>
    </div>
  )
}
