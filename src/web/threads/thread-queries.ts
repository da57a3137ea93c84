/*
 * Defines the cached reads of threads and the error texts for their lists. Every query here
 * carries the "threads" key, so a write that names it reloads them together; the sidebar's query
 * also carries the key for pins.
 */
import { ApiClient } from "#web/api/client/api-client.ts"
import type { PageRequest } from "#web/api/hooks/use-paged-search.ts"
import { ThreadNavGroup } from "#web/api/threads/thread-nav-group.ts"
import { ThreadsGroup } from "#web/api/threads/threads-group.ts"

export const THREADS_REACTIVITY_KEYS = ["threads"] as const
export const THREAD_PINS_REACTIVITY_KEYS = ["thread-pins"] as const

/** The first page of the sidebar's lists. */
export const threadNavQuery = ApiClient.query(ThreadNavGroup, "getThreadNav", {
  reactivityKeys: [...THREADS_REACTIVITY_KEYS, ...THREAD_PINS_REACTIVITY_KEYS],
})

export const threadQuery = (id: string) =>
  ApiClient.query(ThreadsGroup, "getThread", { path: { id }, reactivityKeys: THREADS_REACTIVITY_KEYS })

/**
 * Takes no cursor, so it reads the first page only; useThreadsList requests the later ones itself,
 * with the same workspaceId.
 */
export const threadsListQuery = (workspaceId: string | undefined) =>
  ApiClient.query(ThreadsGroup, "listThreads", { urlParams: { workspaceId }, reactivityKeys: THREADS_REACTIVITY_KEYS })

export const threadsPageQuery = (request: PageRequest) =>
  ApiClient.query(ThreadsGroup, "listThreadsPaginated", { urlParams: request, reactivityKeys: THREADS_REACTIVITY_KEYS })

export const LOAD_FAILED = "Failed to load threads"
export const LOAD_MORE_FAILED = "Failed to load more threads"
