import { currentUserId } from "../../current-user.ts"
import { isYes } from "../../platform-request.ts"
import type { DateRange } from "../records/date-range.ts"
import { type PageQuery, requestRecords } from "../records/record-list.ts"

/** The user's account. That of a company is the master of its staff's accounts. */
export interface MasterSubInfo {
  isMaster?: boolean | number | string | null
  currentUser?: { userId?: string | number | null } | null
}

type Amount = string | number | null

/** The payment with which a staff member's account was opened or extended. */
export interface StaffPayment {
  name?: string | null
  paymentMethod?: Amount
  money?: Amount
  /** "0" if the account was opened. */
  type?: Amount
  /** Coins, which the platform calls tokens. */
  giftToken?: Amount
  deductedOrmiToken?: Amount
  time?: string | null
}

export interface RechargeRecord {
  money?: Amount
  token?: Amount
  time?: string | null
  orderId?: Amount
}

/** Coins that one user gave to another. */
export interface AllocationRecord {
  fromUserNickName?: string | null
  toUserNickName?: string | null
  amount?: Amount
  remark?: string | null
  createTime?: string | null
}

export const isMaster = (account: MasterSubInfo | null) => isYes(account?.isMaster)

export const requestAccount = () => requestRecords<MasterSubInfo>("/system/user/getMasterSubUserInfo")

export function requestOrders<Row>(
  kind: "signRecord" | "ormiTokenRecord",
  { pageNum, pageSize }: PageQuery,
  account: MasterSubInfo | null,
  dateRange: DateRange | null,
) {
  const userId = account?.currentUser?.userId
  return requestRecords<Row[]>(`/ai/order/${kind}?pageNum=${pageNum}&pageSize=${pageSize}`, {
    method: "POST",
    body: {
      orderByColumn: "create_time",
      isAsc: "desc",
      ...(userId && { userId }),
      ...(dateRange && { startDate: dateRange[0], endDate: dateRange[1] }),
    },
  })
}

/** Requests the records of the user, or of all staff for a master account. */
export function requestAllocations(account: MasterSubInfo | null) {
  const userId = account?.currentUser?.userId ?? currentUserId()
  const query = isMaster(account) || !userId ? "" : `?userId=${encodeURIComponent(userId)}`
  return requestRecords<AllocationRecord[]>(`/ai/user/allocation/log/list${query}`)
}
