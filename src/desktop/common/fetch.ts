/** What a service needs of `fetch`. In the app it is a partition's, so that the system's proxy and certificates count. */
export type Fetch = (url: string, init: RequestInit) => Promise<Response>
