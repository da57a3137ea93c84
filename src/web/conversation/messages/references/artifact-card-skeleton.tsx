import { Skeleton } from "#design-system/status/skeleton.tsx"
import { cn } from "#design-system/styles/cn.ts"
import { CARD_HEADER, CARD_SURFACE } from "#web/library/cards/card-classes.ts"

/** As high as the card that it stands for, so that nothing moves when that arrives. */
export const ArtifactCardSkeleton = () => (
  <div aria-busy className={cn(CARD_HEADER, CARD_SURFACE)}>
    <Skeleton className="size-8" />
    <div className="flex h-10 flex-1 flex-col justify-around">
      <Skeleton className="h-3 w-1/2" />
      <Skeleton className="h-3 w-1/3" />
    </div>
  </div>
)
