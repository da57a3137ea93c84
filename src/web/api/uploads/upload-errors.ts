import { apiError } from "../common/api-error.ts"

export class BadRequestError extends apiError<BadRequestError>()("BadRequestError", 400) {}

export class NotFoundError extends apiError<NotFoundError>()("NotFoundError", 404) {}

export class TooManyRequestsError extends apiError<TooManyRequestsError>()("TooManyRequestsError", 429) {}

export class InternalServerError extends apiError<InternalServerError>()("InternalServerError", 500) {}
