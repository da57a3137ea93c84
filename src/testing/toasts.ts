/** The text of the toast that is shown, or null. */
export const toastText = () => document.querySelector("[data-variant]")?.textContent ?? null
