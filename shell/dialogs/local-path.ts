import { execFile } from "node:child_process"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { promisify } from "node:util"

/** The path of what was chosen. The desktop gives one to what lies on a network, too. */
export async function localPath(uri: string): Promise<string> {
  if (uri.startsWith("file:")) return fileURLToPath(uri)
  const [, folder = "", name = ""] = /^(.*\/)([^/]*)$/.exec(uri) ?? []
  // A file to be saved isn't there yet.
  return mountedPath(uri).catch(async () => join(await mountedPath(folder), decodeURIComponent(name)))
}

async function mountedPath(uri: string): Promise<string> {
  // In this language the output can be read.
  const env = { ...process.env, LC_ALL: "C.UTF-8" }
  const { stdout } = await promisify(execFile)("gio", ["info", uri], { env })
  const [, path] = /^local path: (.*)$/m.exec(stdout) ?? []
  if (!path) throw new Error(`${uri} has no path.`)
  return path
}
