export const GOOGLE_CALENDAR_DISPLAY = {
  name: "Google Calendar",
  icon: "logos:google-calendar",
  helperText: "Allows read access to your Google Calendar to help you prepare for upcoming meetings.",
} as const

export const OUTLOOK_CALENDAR_DISPLAY = {
  name: "Outlook Calendar",
  icon: "vscode-icons:file-type-outlook",
  helperText: "Allows read access to your Outlook calendar to help you prepare for upcoming meetings.",
} as const
