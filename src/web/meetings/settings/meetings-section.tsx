export const MeetingsSection = () => null
