import type { HostActionName, HostModuleName, HostParameters, HostResult } from "../../../common/host-api.ts"
import "./bridge.ts"

/** Asks the main process for one action and answers its result. What the main process refuses is thrown. */
export async function invokeHost<M extends HostModuleName, A extends HostActionName<M>>(
  module: M,
  action: A,
  ...payload: HostParameters<M, A>
): Promise<HostResult<M, A>> {
  const bridge = window.tessro
  if (!bridge?.hostInvoke) throw new Error("Host invoke bridge is unavailable")
  const response = await bridge.hostInvoke({
    id: crypto.randomUUID(),
    module,
    action,
    ...(payload.length > 0 && { payload: payload[0] }),
  })
  if (!response.ok) throw new Error(response.error?.message || `Host request failed: ${module}.${action}`)
  return response.data as HostResult<M, A>
}
