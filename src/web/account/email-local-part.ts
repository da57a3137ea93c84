/** Stands in for the name of someone who has given none. */
export const emailLocalPart = (email: string): string => email.replace(/@.*/s, "")
