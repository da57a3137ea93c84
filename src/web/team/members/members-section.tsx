export const MembersSection = () => null
