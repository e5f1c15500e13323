export interface BrantlixActions {
  status(): unknown
  /** The user's own skills lie there. */
  getSkillsDir(): string
  getCliCommand(): unknown
}
