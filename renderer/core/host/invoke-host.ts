import type { HostActionName, HostModuleName, HostParameters, HostResult } from "../../../common/host-api.ts"
import "./bridge.ts"
import { recordCall } from "./record-call.ts"

/** Calls an action of the main process and returns its result. Throws if the main process reports an error. */
export async function invokeHost<M extends HostModuleName, A extends HostActionName<M>>(
  module: M,
  action: A,
  ...payload: HostParameters<M, A>
): Promise<HostResult<M, A>> {
  const call = { name: `${module}.${action}`, payload: payload[0], startedAt: performance.now() }
  try {
    const response = await sendRequest(module, action, payload)
    recordCall(call)
    return response as HostResult<M, A>
  } catch (error) {
    recordCall({ ...call, failure: error as Error })
    throw error
  }
}

async function sendRequest(
  module: HostModuleName,
  action: string,
  payload: readonly unknown[],
): Promise<unknown> {
  const bridge = window.tessro
  if (!bridge?.hostInvoke) throw new Error("Host invoke bridge is unavailable")
  const response = await bridge.hostInvoke({
    id: crypto.randomUUID(),
    module,
    action,
    ...(payload.length > 0 && { payload: payload[0] }),
  })
  if (!response.ok) throw new Error(response.error?.message || `Host request failed: ${module}.${action}`)
  return response.data
}
