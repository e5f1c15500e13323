import { readdir, readFile, unlink } from "node:fs/promises"
import { join, relative, resolve } from "node:path"
import { messageOf } from "../../core/text-of.ts"
import { isAbsoluteAnyPlatform } from "../../gateway/config/paths.ts"

interface DeletedFiles {
  removed: string[]
  /** Doesn't include files that were already gone. */
  errors: { path: string; error: string }[]
}

/** Deletes a session's transcript, and everything that the gateway has put beside it. */
export async function deleteSessionTranscriptFiles(directory: string, baseId: string): Promise<DeletedFiles> {
  const deleted: DeletedFiles = { removed: [], errors: [] }
  const attempt = async (path: string, action: () => Promise<unknown>) => {
    try {
      return await action()
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === "ENOENT") return
      deleted.errors.push({ path, error: messageOf(error) })
    }
  }
  const remove = (path: string) =>
    attempt(path, async () => {
      await unlink(path)
      deleted.removed.push(path)
    })

  const pointer = `${baseId}.trajectory-path.json`
  const own = [`${baseId}.jsonl`, `${baseId}.deleted.jsonl`, `${baseId}.trajectory.jsonl`, pointer]
  let names: string[] = []
  await attempt(directory, async () => {
    names = await readdir(directory)
  })
  const selected = names.filter(name => own.includes(name) || name.startsWith(`${baseId}.jsonl.reset.`))

  if (selected.includes(pointer)) {
    const runtimeFile = await readTrajectoryPointer(join(directory, pointer))
    if (runtimeFile && isOutside(runtimeFile, directory)) await remove(runtimeFile)
  }
  await Promise.all(selected.map(name => remove(join(directory, name))))
  return deleted
}

/** Returns the path of the session's trajectory, which can be in another folder than the transcript. */
async function readTrajectoryPointer(pointerPath: string): Promise<string | undefined> {
  try {
    const { traceSchema, runtimeFile } = JSON.parse(await readFile(pointerPath, "utf8"))
    const isValid =
      traceSchema === "brantlix-trajectory-pointer" &&
      typeof runtimeFile === "string" &&
      runtimeFile.endsWith(".jsonl") &&
      isAbsoluteAnyPlatform(runtimeFile)
    return isValid ? runtimeFile : undefined
  } catch {
    return undefined
  }
}

function isOutside(path: string, directory: string): boolean {
  const below = relative(directory, resolve(path))
  return below.startsWith("..") || isAbsoluteAnyPlatform(below)
}
