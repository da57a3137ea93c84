import { PRODUCT_NAME } from "#contract/common/product-name.ts"
import { Link } from "#design-system/controls/link.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { SECURITY_PAGE_URL } from "#web/base/legal-urls.ts"

/** Stands under a page's composer. */
export const FinePrint = ({ className }: { readonly className?: string }) => (
  <p className={cn("text-center type-micro text-balance text-muted-foreground", className)}>
    {PRODUCT_NAME} can make mistakes, check important info. Your data is never shared or used to train models.{" "}
    <Link external href={SECURITY_PAGE_URL} className="whitespace-nowrap text-inherit">
      Security at Kelvra
    </Link>
  </p>
)
