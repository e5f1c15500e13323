import { vi } from "vitest"
import type { HostRequest } from "../../../../common/host-api.ts"

/**
 * Replaces the main process in tests that know all responses in advance. The test sets them in `responses`, by
 * "module.action". A function gets the payload and returns the response, an error makes the call fail.
 * `installTestHost` is for tests in which the order of the responses matters.
 */
export function fakeHost() {
  const responses: Record<string, unknown> = {}
  const requests: [action: string, payload: unknown][] = []
  const listeners = new Map<string, Set<(payload: unknown) => void>>()
  vi.stubGlobal("window", {
    get localStorage() {
      return localStorage
    },
    tessro: {
      async hostInvoke({ id, module, action, payload }: HostRequest) {
        const name = `${module}.${action}`
        requests.push([name, payload])
        const given = responses[name]
        const response = await (typeof given === "function" ? given(payload) : given)
        if (!(response instanceof Error)) return { id, ok: true, data: response }
        return { id, ok: false, error: { code: "INTERNAL", message: response.message } }
      },
    },
    desktopBridge: {
      ipc: {
        on(channel: string, listener: (payload: unknown) => void) {
          const all = listeners.get(channel) ?? new Set()
          listeners.set(channel, all.add(listener))
          return () => all.delete(listener)
        },
      },
    },
  })
  const sent = (name: string) => requests.filter(([action]) => action === name).map(([, payload]) => payload)
  const emit = (channel: string, payload: unknown) => {
    for (const listener of listeners.get(channel) ?? []) listener(payload)
  }
  const listenerCount = (channel: string) => listeners.get(channel)?.size ?? 0
  return { responses, sent, emit, listenerCount }
}
