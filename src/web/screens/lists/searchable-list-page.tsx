import type { ReactNode, Ref } from "react"
import { TextField } from "#design-system/fields/text-field.tsx"
import { PageControls } from "#design-system/lists/page-controls.tsx"
import { THREAD_SEARCH_MAX } from "#web/api/common/pages.ts"
import type { usePagedSearch } from "#web/api/hooks/use-paged-search.ts"
import { PageColumn } from "#web/base/layout/page-column.tsx"

interface Props {
  readonly title: string
  readonly headingRef?: Ref<HTMLHeadingElement>
  /** The buttons beside the heading. */
  readonly actions: ReactNode
  /** What one item is called. */
  readonly noun: "thread" | "workspace"
  /** Null while unknown. */
  readonly count: number | null
  /** The read failed, so the count and the page controls are left out. */
  readonly hasFailed: boolean
  readonly pagination: ReturnType<typeof usePagedSearch>["pagination"]
  readonly children: ReactNode
}

/** The heading, search field, count and page controls above a list that the server searches and pages. */
export const SearchableListPage = ({
  title,
  headingRef,
  actions,
  noun,
  count,
  hasFailed,
  pagination,
  children,
}: Props) => (
  <PageColumn>
    <div className="flex flex-wrap items-center justify-between gap-x-2 gap-y-3">
      <h1 ref={headingRef} tabIndex={-1} className="type-greeting">
        {title}
      </h1>
      <div className="flex flex-wrap gap-2">{actions}</div>
    </div>
    <TextField
      type="search"
      label={`Search ${noun}s`}
      hideLabel
      placeholder={`Search ${noun}s...`}
      maxLength={THREAD_SEARCH_MAX}
      className="mt-6"
      value={pagination.searchQuery}
      onChange={({ target }) => pagination.setSearchQuery(target.value)}
    />
    {!hasFailed && (
      <div className="my-3 flex min-h-8 flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p aria-live="polite" className="type-helper text-muted-foreground">
          {count !== null && `${count} ${noun}${count === 1 ? "" : "s"}`}
        </p>
        <PageControls
          page={pagination.page}
          totalPages={pagination.totalPages}
          onPageChange={pagination.goToPage}
          onPrev={pagination.goPrev}
          onNext={pagination.goNext}
        />
      </div>
    )}
    {children}
  </PageColumn>
)
