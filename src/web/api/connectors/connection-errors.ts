import { apiError } from "../common/api-error.ts"

export class NotConnected extends apiError<NotConnected>()("NotConnected", 404) {}

export class InvalidToolPolicy extends apiError<InvalidToolPolicy>()("InvalidToolPolicy", 422) {}

export class ProviderUnavailable extends apiError<ProviderUnavailable>()("ProviderUnavailable", 502) {}
