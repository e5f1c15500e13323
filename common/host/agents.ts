export interface AgentsActions {
  list(): unknown
  create(payload: unknown): unknown
  update(payload: { id: string; [field: string]: unknown }): unknown
  updateModel(payload: { id: string; modelRef: string | null }): unknown
  delete(payload: { id: string }): unknown
  assignChannel(payload: { id: string; channelType: string }): unknown
  removeChannel(payload: { id: string; channelType: string }): unknown
}
