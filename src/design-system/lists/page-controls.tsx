import { useRef } from "react"
import { paginationPageList } from "./pagination-page-list.ts"
import {
  Pagination,
  PaginationContent,
  PaginationEllipsis,
  PaginationItem,
  PaginationLink,
  PaginationNext,
  PaginationPrevious,
} from "./pagination.tsx"

export interface PageControlsProps {
  readonly page: number
  readonly totalPages: number
  readonly onPageChange: (page: number) => void
  readonly onPrev: () => void
  readonly onNext: () => void
}

/** The pagination of a numbered list. Renders nothing for a single page. */
export const PageControls = ({ page, totalPages, onPageChange, onPrev, onNext }: PageControlsProps) => {
  const firstPage = useRef<HTMLButtonElement>(null)
  const lastPage = useRef<HTMLButtonElement>(null)
  // The step onto the first or last page disables its own button, which would drop the focus.
  const stepBack = () => {
    if (page === 2) firstPage.current?.focus()
    onPrev()
  }
  const stepOn = () => {
    if (page === totalPages - 1) lastPage.current?.focus()
    onNext()
  }

  if (totalPages <= 1) return null
  return (
    <Pagination className="w-auto">
      <PaginationContent>
        <PaginationItem>
          <PaginationPrevious disabled={page <= 1} onClick={stepBack} />
        </PaginationItem>
        {paginationPageList(page, totalPages).map((entry, place) => (
          <PaginationItem key={entry === "ellipsis" ? `gap-${place}` : entry}>
            {entry === "ellipsis" ? (
              <PaginationEllipsis />
            ) : (
              <PaginationLink
                ref={entry === 1 ? firstPage : entry === totalPages ? lastPage : null}
                isActive={entry === page}
                onClick={() => onPageChange(entry)}
              >
                {entry}
              </PaginationLink>
            )}
          </PaginationItem>
        ))}
        <PaginationItem>
          <PaginationNext disabled={page >= totalPages} onClick={stepOn} />
        </PaginationItem>
      </PaginationContent>
    </Pagination>
  )
}
