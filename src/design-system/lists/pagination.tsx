import type { ComponentProps } from "react"
import { Button, type ButtonProps } from "../controls/button.tsx"
import { cn } from "../styles/cn.ts"
import { Icon } from "../icons/icon.tsx"

export const Pagination = ({ className, ...props }: ComponentProps<"nav">) => (
  <nav aria-label="pagination" className={cn("flex w-full justify-center", className)} {...props} />
)
Pagination.displayName = "Pagination"

export const PaginationContent = ({ className, ...props }: ComponentProps<"ul">) => (
  <ul className={cn("flex flex-wrap items-center justify-center gap-1", className)} {...props} />
)
PaginationContent.displayName = "PaginationContent"

export const PaginationItem = ({ className, ...props }: ComponentProps<"li">) => (
  <li className={cn("flex", className)} {...props} />
)
PaginationItem.displayName = "PaginationItem"

export interface PaginationLinkProps extends Omit<ButtonProps, "variant"> {
  readonly isActive?: boolean | undefined
}

export const PaginationLink = ({ isActive = false, size = "icon", ...props }: PaginationLinkProps) => (
  <Button
    type="button"
    variant={isActive ? "outline" : "ghost"}
    size={size}
    aria-current={isActive ? "page" : undefined}
    {...props}
  />
)
PaginationLink.displayName = "PaginationLink"

export const PaginationPrevious = ({ className, ...props }: PaginationLinkProps) => (
  <PaginationLink
    size="default"
    aria-label="Go to previous page"
    className={cn("gap-1 px-2 sm:pr-3", className)}
    {...props}
  >
    <Icon icon="ph:caret-left" />
    <span className="max-sm:hidden">Previous</span>
  </PaginationLink>
)
PaginationPrevious.displayName = "PaginationPrevious"

export const PaginationNext = ({ className, ...props }: PaginationLinkProps) => (
  <PaginationLink
    size="default"
    aria-label="Go to next page"
    className={cn("gap-1 px-2 sm:pl-3", className)}
    {...props}
  >
    <span className="max-sm:hidden">Next</span>
    <Icon icon="ph:caret-right" />
  </PaginationLink>
)
PaginationNext.displayName = "PaginationNext"

export const PaginationEllipsis = ({ className, ...props }: ComponentProps<"span">) => (
  <span className={cn("relative flex size-8 items-center justify-center text-muted-foreground", className)} {...props}>
    <Icon icon="ph:dots-three" />
    <span className="sr-only">More pages</span>
  </span>
)
PaginationEllipsis.displayName = "PaginationEllipsis"
