import { Button } from "#design-system/controls/button.tsx"
import { OrvoLogo } from "#design-system/icons/orvo-logo.tsx"
import type { LibraryDisplayType } from "#web/api/library/library-entry.ts"

const PROMO_OPENINGS: Partial<Record<LibraryDisplayType, string>> = {
  agenda: "Orvo put this agenda together before the call.",
  summary: "Orvo wrote this summary from the call.",
  transcript: "Orvo wrote this transcript from the call.",
  document: "Orvo prepared this document from the call.",
}

export const sharePromoText = (displayType: LibraryDisplayType): string =>
  `${PROMO_OPENINGS[displayType] ?? "Orvo prepared this file from the call."} Try it on your next one.`

interface SharePromoSectionProps {
  readonly displayType: LibraryDisplayType
  readonly onSignUp: () => void
}

export const SharePromoSection = ({ displayType, onSignUp }: SharePromoSectionProps) => (
  <section
    aria-label="Try Orvo"
    className="mt-14 flex flex-wrap items-center gap-4 rounded border border-border bg-card p-4"
  >
    <OrvoLogo />
    <p className="min-w-48 flex-1 type-helper text-pretty">{sharePromoText(displayType)}</p>
    <Button className="max-sm:w-full" onClick={() => onSignUp()}>
      Try Orvo
    </Button>
  </section>
)
