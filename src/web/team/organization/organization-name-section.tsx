export const OrganizationNameSection = () => null
