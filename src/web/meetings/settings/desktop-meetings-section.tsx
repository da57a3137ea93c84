export const DesktopMeetingsSection = () => null
