/** Used as the name of people who haven't entered one. */
export const emailLocalPart = (email: string): string => email.replace(/@.*/s, "")
