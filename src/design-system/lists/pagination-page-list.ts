const pages = (first: number, last: number): ReadonlyArray<number> =>
  Array.from({ length: last - first + 1 }, (_, index) => first + index)

/** At most seven entries, and always seven once there are that many pages, so that the pagination keeps its width. */
export const paginationPageList = (current: number, total: number): ReadonlyArray<number | "ellipsis"> => {
  if (total <= 7) return pages(1, total)
  const low = Math.max(current - 1, 1)
  const high = Math.min(current + 1, total)
  if (low <= 3) return [...pages(1, 5), "ellipsis", total]
  if (high >= total - 2) return [1, "ellipsis", ...pages(total - 4, total)]
  return [1, "ellipsis", ...pages(low, high), "ellipsis", total]
}
