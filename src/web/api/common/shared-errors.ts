/*
 * Defines two errors that carry only a message, sent as 429 and 500.
 */
import { apiError } from "./api-error.ts"

export class RateLimited extends apiError<RateLimited>()("RateLimited", 429) {}

export class RepositoryError extends apiError<RepositoryError>()("RepositoryError", 500) {}
