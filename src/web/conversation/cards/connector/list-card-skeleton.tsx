/*
 * Sizes a placeholder from the heights that the real list also uses: three rows take 2px + 3rem +
 * 11.25rem.
 */
import { Skeleton } from "#design-system/status/skeleton.tsx"
import { CARD_WIDTH } from "../card-parts.tsx"

export const LIST_CARD_HEADER_HEIGHT = "3rem"
export const LIST_CARD_ROW_HEIGHT = "3.75rem"

/** Holds the room of a titled `ListCard`. */
export const ListCardSkeleton = ({ rowCount }: { readonly rowCount: number }) => (
  <Skeleton
    className={CARD_WIDTH}
    style={{ height: `calc(2px + ${LIST_CARD_HEADER_HEIGHT} + ${rowCount} * ${LIST_CARD_ROW_HEIGHT})` }}
  />
)
