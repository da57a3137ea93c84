import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { LEGAL_PRIVACY_URL, LEGAL_TERMS_URL } from "#web/base/legal-urls.ts"

/** Underlined, because not everybody can recognise a link in running text by its colour alone. */
export const INLINE_LINK = cn(
  "rounded whitespace-nowrap text-link underline decoration-link/40 underline-offset-2 hover:decoration-link",
  FOCUS_RING,
)

const LegalLink = ({ href, children }: { readonly href: string; readonly children: string }) => (
  <a href={href} target="_blank" rel="noopener noreferrer" className={INLINE_LINK}>
    {children}
  </a>
)

export const LegalLinks = () => (
  <>
    <LegalLink href={LEGAL_TERMS_URL}>Terms of Service</LegalLink> and{" "}
    <LegalLink href={LEGAL_PRIVACY_URL}>Privacy Policy</LegalLink>
  </>
)
