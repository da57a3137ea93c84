import { Icon } from "#design-system/icons/icon.tsx"
import { cn } from "#design-system/styles/cn.ts"

export const SkillIcon = ({ size }: { readonly size: "header" | "row" }) => (
  <span
    className={cn(
      "flex shrink-0 items-center justify-center rounded bg-icon-plate text-secondary-foreground",
      size === "header" ? "size-12" : "size-8",
    )}
  >
    <Icon icon="ph:lightning" width={size === "header" ? 24 : 16} />
  </span>
)
