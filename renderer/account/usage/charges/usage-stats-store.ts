import { create } from "zustand"
import { currentUserId, onUserChange } from "../../current-user.ts"
import { platformRequest } from "../../platform-request.ts"
import { type DateRange, rangeOf } from "../records/date-range.ts"
import {
  createListLoader,
  emptyList,
  type PageQuery,
  type RecordList,
  requestRecords,
} from "../records/record-list.ts"
import type { Charge } from "./charge.ts"
import { type ChatModelOption, type SourceOption, toModelOptions, toSourceOptions } from "./source-options.ts"

interface Query extends PageQuery {
  sourceList: readonly string[]
  /** If empty, the signed-in user. */
  userIdList: readonly string[]
}

interface UsageStatsStore {
  sourceOptions: SourceOption[]
  chatModelOptions: ChatModelOption[]
  consumeList: RecordList<Charge>
  queryParams: Query
  dateRange: DateRange | null

  /** Loads the charges of today. */
  open: () => void
  refresh: () => void
  fetchSources: () => Promise<void>
  fetchChatModels: () => Promise<void>
  fetchConsumeList: () => Promise<void>
  setQueryParams: (change: Partial<Query>) => void
  setDateRange: (dateRange: DateRange | null) => void
  resetPage: () => void
  /** Loads the first page. */
  handleQuery: () => Promise<void>

  // For extensions. No page shows these.
  statisticsData: unknown
  fetchStatistics: () => Promise<void>
}

const initial = {
  sourceOptions: [],
  chatModelOptions: [],
  statisticsData: [],
  consumeList: emptyList,
  queryParams: { pageNum: 1, pageSize: 10, sourceList: [], userIdList: [] },
  dateRange: null,
}

/** The user's charges. A list that can't be loaded stays as it was. */
export const useUsageStatsStore = create<UsageStatsStore>()((set, get) => {
  const load = createListLoader<Charge>(change =>
    set(({ consumeList }) => ({ consumeList: { ...consumeList, ...change } })),
  )
  /** Charges wait for the names of their sources, which would otherwise change before the reader's eyes. */
  let names: Promise<unknown> = Promise.resolve()

  return {
    ...initial,

    open() {
      get().setDateRange(rangeOf("today"))
      get().resetPage()
      get().refresh()
    },

    refresh() {
      const { fetchSources, fetchChatModels, fetchConsumeList, fetchStatistics } = get()
      names = Promise.all([fetchSources(), fetchChatModels()])
      Promise.all([fetchConsumeList(), fetchStatistics()]).catch(console.error)
    },

    async fetchSources() {
      const path = "/ai/consumeSource/list?pageNum=1&pageSize=999"
      const response = await requestRecords(path, { method: "POST", body: {} }).catch(() => undefined)
      if (response) set({ sourceOptions: toSourceOptions(response.rows) })
    },

    async fetchChatModels() {
      const path = "/system/dict/data/type/sys_openai_chat_model"
      const response = await requestRecords(path).catch(() => undefined)
      if (response) set({ chatModelOptions: toModelOptions(response.data) })
    },

    async fetchStatistics() {
      const path = `/ai/vip/consumption/detail?${queryText(get())}`
      const response = await platformRequest(path).catch(() => undefined)
      if (response) set({ statisticsData: response.data ?? [] })
    },

    fetchConsumeList() {
      const path = `/ai/vip/consumption/page?${queryText(get())}`
      return load(async () => {
        const [response] = await Promise.all([requestRecords<Charge[]>(path), names])
        return response
      }, get().queryParams)
    },

    setQueryParams: change => set(({ queryParams }) => ({ queryParams: { ...queryParams, ...change } })),
    setDateRange: dateRange => set({ dateRange }),
    resetPage: () => get().setQueryParams({ pageNum: 1 }),
    handleQuery() {
      get().resetPage()
      return get().fetchConsumeList()
    },
  }
})

onUserChange(() => useUsageStatsStore.setState(initial))

function queryText({ queryParams, dateRange }: Pick<UsageStatsStore, "queryParams" | "dateRange">): string {
  const { pageNum, pageSize, sourceList, userIdList } = queryParams
  const ownId = currentUserId()
  const userIds = userIdList.length || !ownId ? userIdList : [ownId]
  const pair = (name: string, value: string | number) => `${name}=${encodeURIComponent(value)}`
  return [
    pair("pageNum", pageNum),
    pair("pageSize", pageSize),
    ...(dateRange ? [pair("startTime", dateRange[0]), pair("endTime", dateRange[1])] : []),
    ...sourceList.map(source => pair("sourceList", source)),
    ...userIds.map(id => pair("userIdList", id)),
  ].join("&")
}
