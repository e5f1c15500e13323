import type { EventListener } from "../../common/bridge.ts"
import type {
  HostActionName,
  HostModuleName,
  HostModules,
  HostPayload,
  HostResult,
} from "../../common/host-api.ts"
import type { HostEventArguments, PageEventChannel } from "../../common/host-events.ts"

/** A request that waits for the test's response. */
export interface HostCall<M extends HostModuleName = HostModuleName, A extends HostActionName<M> = never> {
  payload: HostPayload<M, A>
  /** Settles when the page has handled the response. */
  respond(data: HostResult<M, A>): Promise<void>
  fail(message: string): Promise<void>
}

type Handler = (payload: unknown) => unknown

interface OpenCall {
  name: string
  payload: unknown
  settle(response: object): void
}

/**
 * Simulates the main process in a unit test. Each request waits until the test responds, so a test decides the order of
 * responses and events. If that doesn't matter, `fakeHost` is simpler.
 */
export function installTestHost() {
  const open: OpenCall[] = []
  const fixed = new Map<string, Handler>()
  const listeners = new Map<string, Set<EventListener>>()
  let frames: (() => void)[] = []
  const { window, requestAnimationFrame, cancelAnimationFrame } = globalThis

  /** Waits until the page has handled all responses and events so far. */
  const settled = () => new Promise<void>(resolve => setTimeout(resolve, 0))

  const tessro = {
    hostInvoke: ({
      id,
      module,
      action,
      payload,
    }: Record<"id" | "module" | "action", string> & { payload?: unknown }) => {
      const name = `${module}.${action}`
      const handler = fixed.get(name)
      if (handler) return Promise.resolve({ id, ok: true, data: handler(payload) })
      return new Promise(resolve =>
        open.push({ name, payload, settle: response => resolve({ id, ...response }) }),
      )
    },
  }
  const ipc = {
    on(channel: string, listener: EventListener) {
      const all = listeners.get(channel) ?? new Set()
      listeners.set(channel, all.add(listener))
      return () => all.delete(listener)
    },
  }
  Object.assign(globalThis, {
    window: { tessro, desktopBridge: { ipc } },
    requestAnimationFrame: (callback: () => void) => frames.push(callback),
    cancelAnimationFrame: () => {
      frames = []
    },
  })

  return {
    settled,

    /** Returns the names of the pending requests. */
    waiting: () => open.map(({ name }) => name),

    /** Takes the oldest pending request of an action, and waits for it if necessary. */
    async call<M extends HostModuleName, A extends HostActionName<M>>(
      module: M,
      action: A,
    ): Promise<HostCall<M, A>> {
      const name = `${module}.${action}`
      for (let turn = 0; !open.some(call => call.name === name); turn++) {
        if (turn === 100) throw new Error(`The page never asked for ${name}`)
        await settled()
      }
      const index = open.findIndex(call => call.name === name)
      const [{ payload, settle }] = open.splice(index, 1) as [OpenCall]
      const respond = (response: object) => {
        settle(response)
        return settled()
      }
      return {
        payload: payload as HostPayload<M, A>,
        respond: data => respond({ ok: true, data }),
        fail: message => respond({ ok: false, error: { code: "INTERNAL", message } }),
      }
    },

    /** Responds immediately to all further requests of an action, for when their order doesn't matter. */
    always<M extends HostModuleName, A extends HostActionName<M>>(
      module: M,
      action: A,
      handler: HostModules[M][A],
    ): void {
      fixed.set(`${module}.${action}`, handler as Handler)
    },

    send<Channel extends PageEventChannel>(channel: Channel, ...payload: HostEventArguments<Channel>): void {
      for (const listener of [...(listeners.get(channel) ?? [])]) listener(...payload)
    },

    /** Runs the callbacks of an animation frame. */
    frame(): void {
      const due = frames
      frames = []
      for (const callback of due) callback()
    },

    remove(): void {
      Object.assign(globalThis, { window, requestAnimationFrame, cancelAnimationFrame })
    },
  }
}
