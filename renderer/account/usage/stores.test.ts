/*
 * Runs the usage and billing stores against a test host that stands in for the platform. The first
 * test answers each request by hand, which lets it choose the order of the responses. The second
 * gives a standing answer and compares the recorded requests. User 42 is signed in before each
 * test, because the requests contain the id.
 */
import { afterAll, afterEach, beforeEach, expect, test } from "vitest"
import type { PlatformRequest } from "../../../common/host/apiKey.ts"
import { installTestHost } from "../../dev/test-host.ts"
import { usePlatformApiKeyStore } from "../api-key-store.ts"
import { useBillingStore } from "./billing/billing-store.ts"
import { useUsageStatsStore } from "./charges/usage-stats-store.ts"

const host = installTestHost()
afterAll(host.remove)

const signIn = (userId: number) => usePlatformApiKeyStore.setState({ saved: true, info: { userId } })
beforeEach(() => signIn(42))
afterEach(() => usePlatformApiKeyStore.setState({ saved: false, info: null }))

/**
 * The outer status only says that the platform was reached. A refusal is a code in the body, such
 * as 500 below.
 */
const answer = (body: object) => ({ success: true as const, status: 200, body })
const charges = () => useUsageStatsStore.getState().consumeList

test("charges stay if the next request fails, and are cleared when another user signs in", async () => {
  const { fetchConsumeList } = useUsageStatsStore.getState()
  // Returns the pending host call without awaiting the fetch, which can't finish before the test
  // has responded.
  const ask = () => {
    fetchConsumeList()
    return host.call("apiKey", "proxy")
  }
  // Two requests are open at once and the newer is answered first, so the early response comes
  // last and must not replace the "new" row.
  const early = await ask()
  await (await ask()).respond(answer({ rows: [{ source: "new" }], total: 1 }))
  await early.respond(answer({ rows: [{ source: "early" }] }))
  expect(charges()).toMatchObject({ rows: [{ source: "new" }], total: 1, isLoading: false })

  await (await ask()).respond(answer({ code: 500, msg: "Busy" }))
  expect(charges()).toMatchObject({ rows: [{ source: "new" }], error: { message: "Busy" }, isLoading: false })

  // This request still belongs to user 42 when user 43 signs in, so its rows must not appear even
  // though they arrive afterwards.
  const late = await ask()
  signIn(43)
  expect(charges().rows).toBeNull()
  await late.respond(answer({ rows: [{ source: "of 42" }] }))
  expect(charges().rows).toBeNull()
})

test("usage and billing requests contain the user id and the date range", async () => {
  const asked: PlatformRequest[] = []
  // The callback reads isMaster only when a request arrives. It can therefore be declared further
  // down, and changing it later changes the next answer.
  host.always("apiKey", "proxy", request => {
    asked.push(request)
    const isAccount = request.path.endsWith("getMasterSubUserInfo")
    return answer({ code: 200, ...(isAccount && { data: { isMaster, currentUser: { userId: 42 } } }) })
  })
  let isMaster: unknown = "1"
  const { setDateRange, setQueryParams, fetchConsumeList } = useUsageStatsStore.getState()
  setDateRange(["2026-01-01 00:00:00", "2026-01-02 09:00:00"])
  // Each source becomes a parameter of its own, and the "&" within "a&b" must be encoded, or it
  // would begin another parameter.
  setQueryParams({ pageNum: 2, sourceList: ["8", "a&b"] })
  await fetchConsumeList()
  expect(asked.splice(0)).toEqual([
    {
      path: "/ai/vip/consumption/page?pageNum=2&pageSize=10&startTime=2026-01-01%2000%3A00%3A00&endTime=2026-01-02%2009%3A00%3A00&sourceList=8&sourceList=a%26b&userIdList=42",
    },
  ])

  const { open, setBillingDateRange, reloadBilling } = useBillingStore.getState()
  await open()
  const all = { orderByColumn: "create_time", isAsc: "desc", userId: 42 }
  const lists = [
    { path: "/ai/order/signRecord?pageNum=1&pageSize=10", method: "POST", body: all },
    { path: "/ai/order/ormiTokenRecord?pageNum=1&pageSize=10", method: "POST", body: all },
  ]
  // splice(0) empties the record, so the next check sees only newer requests; slice(1) leaves out
  // the first request of open().
  expect(asked.splice(0).slice(1)).toEqual([{ path: "/ai/user/allocation/log/list" }, ...lists])
  setBillingDateRange(["a", "b"])
  await reloadBilling()
  const some = { ...all, startDate: "a", endDate: "b" }
  expect(asked.splice(0)).toEqual(lists.map(list => ({ ...list, body: some })))

  // With 0 instead of "1", the allocation log is requested for the user's own id only.
  isMaster = 0
  await open()
  expect(asked.slice(1)).toEqual([{ path: "/ai/user/allocation/log/list?userId=42" }])
})
