import { Schema } from "effect"

/** In the desktop app, the main process couldn't begin a sign-in or sign out. */
export class AuthAdapterError extends Schema.TaggedError<AuthAdapterError>()("AuthAdapterError", {
  message: Schema.String,
}) {}
