import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { cn } from "#design-system/styles/cn.ts"
import { FOCUS_RING } from "#design-system/styles/shared-classes.ts"
import { SECURITY_PAGE_URL } from "#web/base/legal-urls.ts"

/** Stands under a page's composer. */
export const FinePrint = ({ className }: { readonly className?: string }) => (
  <p className={cn("text-center type-micro text-balance text-muted-foreground", className)}>
    {PRODUCT_NAME} can make mistakes, check important info. Your data is never shared or used to train models.{" "}
    <a
      href={SECURITY_PAGE_URL}
      target="_blank"
      rel="noopener noreferrer"
      className={cn("rounded whitespace-nowrap underline underline-offset-2 hover:text-foreground", FOCUS_RING)}
    >
      Security at Kelvra
    </a>
  </p>
)
