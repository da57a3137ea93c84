import { Schema } from "effect"

export const PaginationParams = Schema.Struct({
  page: Schema.Int.check(Schema.isGreaterThanOrEqualTo(1)),
  pageSize: Schema.Int.check(Schema.isBetween({ minimum: 1, maximum: 100 })),
})
export type PaginationParams = typeof PaginationParams.Type
