export const DeveloperPane = () => null
