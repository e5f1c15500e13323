export interface BrantlixActions {
  status(): unknown
  getSkillsDir(): unknown
  getCliCommand(): unknown
}
