export interface ChannelsActions {
  accounts(payload?: unknown): unknown
  targets(payload: unknown): unknown
  configured(): unknown
  formValues(payload: { channelType: string; accountId?: string }): unknown
  saveConfig(payload: unknown): unknown
  deleteConfig(payload: { channelType: string; accountId?: string }): unknown
  validateCredentials(payload: { channelType: string; config: unknown }): unknown
  bindingSave(payload: unknown): unknown
  bindingDelete(payload: unknown): unknown
  startLogin(payload: { channelType: string; [option: string]: unknown }): unknown
  cancelLogin(payload: { channelType: string; [option: string]: unknown }): unknown
}
