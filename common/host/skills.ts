export interface SkillsActions {
  local(): unknown
  configs(): unknown
  allConfigs(): unknown
  getConfig(payload: { skillKey: string }): unknown
  updateConfig(payload: unknown): unknown
  updateConfigs(payload: { updates: unknown[] }): unknown
  status(): unknown
  update(payload: unknown): unknown
  quickAccess(payload: unknown): unknown
  fennoryCapability(): unknown
  fennoryList(): unknown
  fennorySearch(payload: unknown): unknown
  fennoryInstall(payload: unknown): unknown
  fennoryUninstall(payload: unknown): unknown
  fennoryOpenSkillReadme(payload: unknown): unknown
  fennoryOpenSkillPath(payload: unknown): unknown
  applyPreinstalledUpdatesFromGitHub(): unknown
}
