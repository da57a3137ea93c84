/** With this code a main program asks its launcher to start it again. */
export const RELAUNCH_EXIT_CODE = 75
