/*
 * Defines the error for a failed publish, answered with 503.
 */
import { apiError } from "../common/api-error.ts"

export class PublishFailed extends apiError<PublishFailed>()("PublishFailed", 503) {}
