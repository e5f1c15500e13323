import { copyFileSync, mkdirSync, readdirSync, statSync } from "node:fs"
import { copyFile, mkdir, readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { toLongPath } from "./long-path.ts"

/** Copies a file or a whole folder. Links are replaced with copies of what they lead to. */
export function copyTreeSync(source: string, target: string): void {
  const [from, to] = [toLongPath(source), toLongPath(target)]
  if (!statSync(from).isDirectory()) {
    copyFileSync(from, to)
    return
  }
  mkdirSync(to, { recursive: true })
  for (const name of readdirSync(from)) copyTreeSync(join(source, name), join(target, name))
}

/** Like `copyTreeSync`, without blocking the application. */
export async function copyTreeAsync(source: string, target: string): Promise<void> {
  const [from, to] = [toLongPath(source), toLongPath(target)]
  if (!(await stat(from)).isDirectory()) return copyFile(from, to)
  await mkdir(to, { recursive: true })
  for (const name of await readdir(from)) await copyTreeAsync(join(source, name), join(target, name))
}
