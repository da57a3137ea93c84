import { type ReactNode, type Ref, useId } from "react"
import { TextField } from "#design-system/fields/text-field.tsx"
import { TabList, TabPanel } from "#design-system/layout/tabs.tsx"
import { FailureNotice } from "#design-system/status/failure-notice.tsx"
import { Spinner } from "#design-system/status/spinner.tsx"
import { LIBRARY_SEARCH_MAX } from "#web/api/library/library-pages.ts"
import { PageColumn } from "#web/base/layout/page-column.tsx"
import { LibraryListBody, type LibraryListProps } from "./library-list-body.tsx"
import { LibraryTypeFilter } from "./library-type-filter.tsx"
import { useInfiniteScroll } from "#design-system/hooks/use-infinite-scroll.ts"
import { CenteredSpinner } from "#design-system/status/centered-spinner.tsx"

export const LIBRARY_TABS = [
  { value: "all", label: "All" },
  { value: "yours", label: "Yours" },
  { value: "shared_with_you", label: "Shared with you" },
] as const

interface PageProps {
  readonly ref?: Ref<HTMLDivElement>
  readonly children: ReactNode
}

const Page = ({ ref, children }: PageProps) => (
  <div ref={ref} data-page-scroller className="min-h-0 flex-1 overflow-y-auto bg-background contain-strict">
    <PageColumn>
      <h1 className="type-greeting">Artifacts</h1>
      {children}
    </PageColumn>
  </div>
)

export const ArtifactLibraryPending = () => (
  <Page>
    <CenteredSpinner />
  </Page>
)

const Filters = ({ browse }: Pick<LibraryListProps, "browse">) => (
  <div className="mt-6 flex gap-2">
    <TextField
      type="search"
      label="Search artifacts"
      hideLabel
      placeholder="Search artifacts"
      className="min-w-0 flex-1"
      maxLength={LIBRARY_SEARCH_MAX}
      value={browse.searchText}
      onChange={(event) => browse.setSearchText(event.target.value)}
    />
    <LibraryTypeFilter facets={browse.facets} value={browse.displayType} onChange={browse.setDisplayType} />
  </div>
)

export const ArtifactLibraryLayout = ({ hasTabs, ...list }: LibraryListProps & { readonly hasTabs: boolean }) => {
  const { browse, tab } = list
  const { hasMore, loadMore, loadMoreFailed, loadingMore } = browse
  const idBase = useId()
  const { rootRef, sentinelRef } = useInfiniteScroll(loadMore, hasMore && !loadingMore && !loadMoreFailed)
  const hasRows = !browse.loading && !browse.error && browse.entries.length > 0
  return (
    <Page ref={rootRef}>
      <Filters browse={browse} />
      {hasTabs && (
        <TabList
          label="Artifacts"
          idBase={idBase}
          items={LIBRARY_TABS}
          value={tab}
          onValueChange={browse.setTab}
          className="mt-4"
        />
      )}
      <div className="mt-6">
        {hasTabs ? (
          <TabPanel idBase={idBase} value={tab} focusable={!hasRows}>
            <LibraryListBody {...list} />
          </TabPanel>
        ) : (
          <LibraryListBody {...list} />
        )}
      </div>
      {hasMore && <div ref={sentinelRef} className="h-px" />}
      {loadingMore && <Spinner size="sm" label="Loading more artifacts" className="mx-auto mt-4 flex" />}
      {loadMoreFailed && (
        <FailureNotice className="mt-4" onRetry={loadMore}>
          Couldn't load more artifacts
        </FailureNotice>
      )}
    </Page>
  )
}
