import { Skeleton } from "#design-system/status/skeleton.tsx"
import { HeadingPlaceholder } from "./home-heading.tsx"
import { HomeColumn } from "./home-layout.tsx"

export const PromptsPlaceholder = () => (
  <div aria-hidden className="flex flex-col gap-6">
    {[0, 1, 2].map((row) => (
      <div key={row} className="flex items-center gap-3">
        <Skeleton className="size-8" />
        <div className="flex flex-1 flex-col gap-2">
          <Skeleton className="h-3.5 w-1/3" />
          <Skeleton className="h-3 w-3/5" />
        </div>
      </div>
    ))}
  </div>
)

/** Until the flags say which look the page has. */
export const HomeFlagsSkeleton = () => (
  <HomeColumn>
    <HeadingPlaceholder />
    <Skeleton className="h-44" />
    <PromptsPlaceholder />
  </HomeColumn>
)
