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

/** The bar of a numbered list. Nothing for a single page. */
export const PageControls = ({ page, totalPages, onPageChange, onPrev, onNext }: PageControlsProps) =>
  totalPages > 1 && (
    <Pagination className="w-auto">
      <PaginationContent>
        <PaginationItem>
          <PaginationPrevious disabled={page <= 1} onClick={() => onPrev()} />
        </PaginationItem>
        {paginationPageList(page, totalPages).map((entry, place) => (
          <PaginationItem key={entry === "ellipsis" ? `gap-${place}` : entry}>
            {entry === "ellipsis" ? (
              <PaginationEllipsis />
            ) : (
              <PaginationLink isActive={entry === page} onClick={() => onPageChange(entry)}>
                {entry}
              </PaginationLink>
            )}
          </PaginationItem>
        ))}
        <PaginationItem>
          <PaginationNext disabled={page >= totalPages} onClick={() => onNext()} />
        </PaginationItem>
      </PaginationContent>
    </Pagination>
  )
