import { execFile } from "node:child_process"
import { createHash } from "node:crypto"
import { existsSync, globSync, mkdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs"
import { promisify } from "node:util"
import { CommandError } from "./command-error.ts"
import { inProject, projectFolder } from "./project.ts"

const sources = [
  "renderer/**",
  "preload/**",
  "shell/page/**",
  "common/**",
  "resources/icons/**",
  "package-lock.json",
]
/** Contains the state of the sources at the last build. */
const stamp = inProject("build/stamp")

/** Builds the page and the bridge script if a source has changed since the last build. */
export async function buildPage(): Promise<void> {
  const state = sourceState()
  if (existsSync(stamp) && readFileSync(stamp, "utf8") === state) return
  console.log("Building the page …")
  rmSync(stamp, { force: true })
  // In a process of its own, since the application would never release the bundler's memory.
  const bundle = promisify(execFile)(process.execPath, [inProject("scripts/bundle.ts")], {
    cwd: projectFolder,
  })
  await bundle.catch(({ stderr, stdout }) => {
    // This happens after "sudo npm start", or in somebody else's clone.
    if (/Permission denied|EACCES/.test(stderr)) {
      throw new CommandError(
        `The page could not be built: ${projectFolder} has files of another user. Make them yours ("sudo chown -R $USER ." there), or use a clone of your own.`,
      )
    }
    throw new CommandError(`The page could not be built:\n${stderr || stdout}`)
  })
  mkdirSync(inProject("build"), { recursive: true })
  writeFileSync(stamp, state)
}

function sourceState(): string {
  const hash = createHash("sha256")
  const files = globSync(sources, { cwd: projectFolder }).filter(
    file => /\.\w+$/.test(file) && !/\.test\.tsx?$/.test(file),
  )
  for (const file of files.sort()) {
    const { mtimeMs, size } = statSync(inProject(file))
    hash.update(`${file} ${mtimeMs} ${size}\n`)
  }
  return hash.digest("hex")
}
