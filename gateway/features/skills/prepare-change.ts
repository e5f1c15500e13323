import { existsSync, realpathSync } from "node:fs"
import { cp, mkdir, rename, rm } from "node:fs/promises"
import { dirname, join } from "node:path"
import { realTarget } from "../../core/files/real-path.ts"
import { gatewayPath } from "../../core/paths.ts"
import { isRealPathInside } from "../../tools/paths.ts"
import { saveFile } from "../../tools/text-file.ts"
import type { WorkshopInput } from "./workshop-input.ts"

type Change = {
  /**
   * What the change does, for the user who is asked. `apply` is allowed automatically: see
   * `main/chat/skill-approvals/`.
   */
  title: string
  /** The skill's folder, with all links resolved. */
  folder: string
  make: () => Promise<string>
}

const workshopPath = (...parts: string[]) => gatewayPath("skill-workshop", ...parts)

/** Checks a change, which `make` then carries out. Throws if it is impossible. */
export function prepareChange(input: WorkshopInput): Change {
  const folder = realTarget(gatewayPath("skills", input.skill))
  return { folder, ...changes[input.action](input, folder) }
}

const changes: Record<
  WorkshopInput["action"],
  (input: WorkshopInput, folder: string) => Omit<Change, "folder">
> = {
  apply({ skill, content, files = [] }, folder) {
    if (!content && !existsSync(join(folder, "SKILL.md"))) {
      throw new Error(`The skill "${skill}" is new: it needs its SKILL.md as \`content\``)
    }
    // Written last, so that it never names a file that doesn't exist yet.
    const all = content ? [...files, { path: "SKILL.md", content }] : files
    if (!all.length) throw new Error("There is nothing to write: give `content` or `files`")
    // Among somebody else's skills, one can be a link to any folder of the user's. Nobody is asked before this.
    if (!isRealPathInside(folder, gatewayPath("skills")))
      throw new Error(`The skill "${skill}" is a link that leads out of ${gatewayPath("skills")}`)
    const outside = all.find(({ path }) => !isRealPathInside(join(folder, path), folder))
    if (outside) throw new Error(`${outside.path} is a link that leads out of the skill`)
    const isNew = !existsSync(folder)
    return {
      title: `${isNew ? "Add" : "Change"} the skill "${skill}": ${all.map(({ path }) => path).join(", ")}`,
      async make() {
        const copy = isNew ? undefined : await keepCopy(folder, skill)
        // In a shared folder, a colleague can have replaced one with a link during the copy.
        const isInside = (target: string) => isRealPathInside(target, folder)
        for (const { path, content } of all) saveFile(join(folder, path), content, undefined, isInside)
        const old = copy ? ` As it was before it lies in ${copy}.` : ""
        return `The skill "${skill}" is written to ${folder}.${old}`
      },
    }
  },

  quarantine({ skill }) {
    const [from, to] = [gatewayPath("skills", skill), workshopPath("quarantine", skill)]
    if (!existsSync(from)) throw new Error(`There is no skill "${skill}" in ${gatewayPath("skills")}`)
    if (existsSync(to)) throw new Error(`An earlier "${skill}" is still in ${dirname(to)}: reject that first`)
    return {
      title: `Take the skill "${skill}" out of use`,
      async make() {
        await mkdir(dirname(to), { recursive: true })
        await rename(from, to)
        return `The skill "${skill}" is out of use. It lies in ${to}.`
      },
    }
  },

  reject({ skill }) {
    const folder = workshopPath("quarantine", skill)
    if (!existsSync(folder)) throw new Error(`There is no skill "${skill}" in ${dirname(folder)}`)
    return {
      title: `Delete the skill "${skill}", which is out of use`,
      async make() {
        await rm(folder, { recursive: true })
        return `The skill "${skill}" is deleted.`
      },
    }
  },
}

/**
 * Copies a skill before a change, without replacing earlier copies: an agent often changes a skill several times, and
 * the first version may be the user's own.
 */
async function keepCopy(folder: string, skill: string): Promise<string> {
  let copy = workshopPath("previous", skill)
  for (let number = 2; existsSync(copy); number++) copy = workshopPath("previous", `${skill}.${number}`)
  await cp(realpathSync(folder), copy, { recursive: true, verbatimSymlinks: true })
  return copy
}
