/** The exit code with which the main program asks its launcher to restart it. */
export const RELAUNCH_EXIT_CODE = 75
