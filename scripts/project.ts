import { dirname, join } from "node:path"

export const projectFolder = dirname(import.meta.dirname)
export const inProject = (...path: string[]): string => join(projectFolder, ...path)
