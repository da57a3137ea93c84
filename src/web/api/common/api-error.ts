import { Schema } from "effect"

/** The base of an error that has only a message. The backend responds to it with this status. */
export const apiError =
  <Self>() =>
  <Tag extends string>(tag: Tag, httpApiStatus: number) =>
    Schema.TaggedError<Self>()(tag, { message: Schema.String }, { httpApiStatus })

/** The base of an error that has only a message and never leaves the backend. */
export const internalError =
  <Self>() =>
  <Tag extends string>(tag: Tag) =>
    Schema.TaggedError<Self>()(tag, { message: Schema.String })
