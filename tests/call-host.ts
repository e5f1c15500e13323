import type { Page } from "playwright-core"
import type { HostBridge } from "../common/bridge.ts"
import type { HostActionName, HostModuleName, HostPayload, HostResult } from "../common/host-api.ts"

declare const tessro: HostBridge

/** Calls an action of the main process, as the page does. */
export async function callHost<M extends HostModuleName, A extends HostActionName<M>>(
  page: Page,
  module: M,
  action: A,
  payload?: HostPayload<M, A>,
): Promise<HostResult<M, A>> {
  const request = { id: "test", module, action, payload }
  const response = await page.evaluate(sent => tessro.hostInvoke(sent), request)
  if (!response.ok) throw new Error(response.error.message)
  return response.data as HostResult<M, A>
}
