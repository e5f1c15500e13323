export interface PendingRequest {
  method?: string
  resolve(value: unknown): void
  reject(error: Error): void
  timeout: NodeJS.Timeout | undefined
}

/** Calls that wait for their responses, by request id. */
export type PendingRequests = Map<string, PendingRequest>

function take(table: PendingRequests, id: string) {
  const entry = table.get(id)
  if (entry) {
    clearTimeout(entry.timeout)
    table.delete(id)
  }
  return entry
}

export function resolvePending(table: PendingRequests, id: string, value: unknown) {
  const entry = take(table, id)
  entry?.resolve(value)
  return entry !== undefined
}

export function rejectPending(table: PendingRequests, id: string, error: Error) {
  const entry = take(table, id)
  entry?.reject(error)
  return entry !== undefined
}

export function rejectAllPending(table: PendingRequests, error: Error) {
  for (const id of [...table.keys()]) rejectPending(table, id, error)
}
