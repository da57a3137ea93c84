/**
 * The part of `fetch` that services need. The app passes the `fetch` of an Electron session, which uses the system's
 * proxy and certificates.
 */
export type Fetch = (url: string, init: RequestInit) => Promise<Response>
