export interface CronActions {
  list(): unknown
  create(payload: unknown): unknown
  update(payload: { id: string; input: unknown }): unknown
  delete(payload: { id: string }): unknown
  toggle(payload: { id: string; enabled: boolean }): unknown
  trigger(payload: { id: string }): unknown
  sessionHistory(payload: unknown): unknown
  deliveryTargets(): unknown
}
