import { apiError } from "../common/api-error.ts"

export class NotAMember extends apiError<NotAMember>()("NotAMember", 403) {}

export class InsufficientRole extends apiError<InsufficientRole>()("InsufficientRole", 403) {}

export class MembershipReadFailed extends apiError<MembershipReadFailed>()("MembershipReadFailed", 500) {}

export class MembershipWriteFailed extends apiError<MembershipWriteFailed>()("MembershipWriteFailed", 500) {}

export class RoleCheckFailed extends apiError<RoleCheckFailed>()("RoleCheckFailed", 500) {}

export class MembershipNotFound extends apiError<MembershipNotFound>()("MembershipNotFound", 404) {}

export class SelfTargetBlocked extends apiError<SelfTargetBlocked>()("SelfTargetBlocked", 409) {}

export class LastAdminRemovalBlocked extends apiError<LastAdminRemovalBlocked>()("LastAdminRemovalBlocked", 409) {}

export class OrganizationNameRejected extends apiError<OrganizationNameRejected>()("OrganizationNameRejected", 400) {}
