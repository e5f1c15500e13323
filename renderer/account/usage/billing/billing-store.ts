/*
 * Keeps the account, the billing lists, and the pages and dates they are requested with. `refresh`
 * loads the account first, because it decides whether the staff lists are loaded and which user ID
 * the requests carry. Each list has a loader that writes its changes into that list alone. A
 * change of user puts the data back to `initial`.
 */
import { create } from "zustand"
import { onUserChange, userChangeCount } from "../../current-user.ts"
import type { DateRange } from "../records/date-range.ts"
import { createListLoader, emptyList, type PageQuery, type RecordList } from "../records/record-list.ts"
import {
  type AllocationRecord,
  isMaster,
  type MasterSubInfo,
  type RechargeRecord,
  requestAccount,
  requestAllocations,
  requestOrders,
  type StaffPayment,
} from "./billing-requests.ts"

interface BillingStore {
  /** Null until the first response. */
  masterSub: MasterSubInfo | null
  /** For `signList` and `rechargeList`. */
  dateRange: DateRange | null
  /** What a company has paid for the accounts of its staff. */
  signList: RecordList<StaffPayment>
  signQuery: PageQuery
  rechargeList: RecordList<RechargeRecord>
  rechargeQuery: PageQuery
  allocationList: RecordList<AllocationRecord>

  /** Loads all lists, without a date range. */
  open: () => Promise<void>
  /**
   * Loads the account, then the lists. Keeps the date range, but the staff lists go back to page
   * 1.
   */
  refresh: () => Promise<void>
  setBillingDateRange: (dateRange: DateRange | null) => void
  fetchSignList: (pageNum: number) => Promise<void>
  fetchRechargeList: (pageNum: number) => Promise<void>
  fetchAllocationList: () => Promise<void>
  /** Loads the first pages of `signList` and `rechargeList`. */
  reloadBilling: () => Promise<void>
}

const firstPage: PageQuery = { pageNum: 1, pageSize: 10 }

const initial = {
  masterSub: null,
  dateRange: null,
  signList: emptyList,
  signQuery: firstPage,
  rechargeList: emptyList,
  rechargeQuery: firstPage,
  allocationList: emptyList,
}

/** Payments to the platform, and the coins that its users gave to each other. */
export const useBillingStore = create<BillingStore>()((set, get) => {
  // Merges each change into the current state of one list, so loaders can run side by side without
  // overwriting each other.
  const loaderOf = <Row>(list: "signList" | "rechargeList" | "allocationList") =>
    createListLoader<Row>(change => set(state => ({ ...state, [list]: { ...state[list], ...change } })))
  const loadStaffPayments = loaderOf<StaffPayment>("signList")
  const loadRecharges = loaderOf<RechargeRecord>("rechargeList")
  const loadAllocations = loaderOf<AllocationRecord>("allocationList")

  return {
    ...initial,

    open() {
      // Comes first, because `refresh` uses the stored range.
      get().setBillingDateRange(null)
      return get().refresh()
    },

    async refresh() {
      // If the user changes during the request, the old user's account must not get into the reset
      // store.
      const countBefore = userChangeCount()
      // A failure isn't fatal: the account known so far stays, and the lists are loaded with it.
      const response = await requestAccount().catch(() => undefined)
      if (countBefore !== userChangeCount()) return
      if (response) set({ masterSub: response.data ?? null })
      await Promise.all([get().fetchAllocationList(), isMaster(get().masterSub) && get().reloadBilling()])
    },

    setBillingDateRange: dateRange => set({ dateRange }),

    fetchSignList(pageNum) {
      const signQuery = { ...get().signQuery, pageNum }
      // Stored before the response, so the store names the requested page even if the request
      // fails.
      set({ signQuery })
      const { masterSub, dateRange } = get()
      return loadStaffPayments(() => requestOrders("signRecord", signQuery, masterSub, dateRange), signQuery)
    },

    fetchRechargeList(pageNum) {
      const rechargeQuery = { ...get().rechargeQuery, pageNum }
      set({ rechargeQuery })
      const { masterSub, dateRange } = get()
      return loadRecharges(
        () => requestOrders("ormiTokenRecord", rechargeQuery, masterSub, dateRange),
        rechargeQuery,
      )
    },

    fetchAllocationList: () => loadAllocations(() => requestAllocations(get().masterSub)),

    // Another date range can have fewer pages, so both lists start at page 1 again.
    async reloadBilling() {
      await Promise.all([get().fetchSignList(1), get().fetchRechargeList(1)])
    },
  }
})

// `setState` merges, so the methods stay in the store.
onUserChange(() => useBillingStore.setState(initial))
