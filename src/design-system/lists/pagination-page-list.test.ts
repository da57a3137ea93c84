import { expect, test } from "vitest"
import { paginationPageList } from "./pagination-page-list.ts"

test.each([
  [4, 7, "1 2 3 4 5 6 7"],
  [1, 8, "1 2 3 4 5 ellipsis 8"],
  [4, 10, "1 2 3 4 5 ellipsis 10"],
  [5, 10, "1 ellipsis 4 5 6 ellipsis 10"],
  [6, 10, "1 ellipsis 5 6 7 ellipsis 10"],
  [7, 10, "1 ellipsis 6 7 8 9 10"],
  [5, 8, "1 ellipsis 4 5 6 7 8"],
])("page %i of %i shows %s", (current, total, list) => expect(paginationPageList(current, total).join(" ")).toBe(list))
