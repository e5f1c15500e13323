import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { useGatewayStore } from "../../core/stores/gateway.ts"
import { installTestHost } from "../../dev/test-host.ts"
import { useDreamsStore } from "./dreams-store.ts"

let host: ReturnType<typeof installTestHost>
const { load, maintain, setEnabled } = useDreamsStore.getState()
const state = () => useDreamsStore.getState()
const setGateway = (gatewayReady: boolean) =>
  useGatewayStore.setState({ status: { state: "running", port: 1, gatewayReady } })

beforeEach(() => {
  host = installTestHost()
  setGateway(true)
  useDreamsStore.setState({ status: null, diary: null, error: null, message: null })
})
afterEach(() => {
  host.remove()
  vi.restoreAllMocks()
})

/** Returns the next request to the gateway, which has to be for this method. */
async function nextRequest(method: string) {
  const call = await host.call("gateway", "rpc")
  expect(call.payload.method).toBe(method)
  return call
}

/** Waits for the two requests of a load, and returns a function that answers both. */
async function nextLoad() {
  const status = await nextRequest("doctor.memory.status")
  const diary = await nextRequest("doctor.memory.dreamDiary")
  return async (shortTermCount: number) => {
    await status.respond({ dreaming: { shortTermCount } })
    await diary.respond({ found: false })
  }
}

test("concurrent loads are merged, and a stale one doesn't overwrite the load after a change", async () => {
  const both = [load(), load()]
  const before = await nextLoad()
  expect(host.waiting()).toEqual([])

  const change = maintain("dedupe")
  await (await nextRequest("doctor.memory.dedupeDreamDiary")).respond({ removed: 3 })
  const after = await nextLoad()
  await after(2)
  await before(1)
  await Promise.all([...both, change])
  expect(state()).toMatchObject({ status: { shortTermCount: 2 }, loading: false, work: null })
})

test("dreaming isn't switched if the configuration's hash is missing", async () => {
  const done = setEnabled(true)
  await (await nextRequest("config.get")).respond({})
  await done
  expect(host.waiting()).toEqual([])
  expect(state()).toMatchObject({ status: null, work: null, error: expect.any(String) })
})

test("a gateway that isn't ready gets no request, and a lost request doesn't block the next load", async () => {
  load()
  const lost = await nextLoad()
  setGateway(false)
  await load()
  expect(host.waiting()).toEqual([])
  expect(state().loading).toBe(false)

  setGateway(true)
  const loaded = load()
  const response = await nextLoad()
  await response(2)
  await lost(1)
  await loaded
  expect(state().status?.shortTermCount).toBe(2)
})
