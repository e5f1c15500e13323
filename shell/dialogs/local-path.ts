import { execFile } from "node:child_process"
import { join } from "node:path"
import { fileURLToPath } from "node:url"
import { promisify } from "node:util"

/** Returns the local path of a chosen file. The desktop provides one for files on a network, too. */
export async function localPath(uri: string): Promise<string> {
  if (uri.startsWith("file:")) return fileURLToPath(uri)
  const [, folder = "", name = ""] = /^(.*\/)([^/]*)$/.exec(uri) ?? []
  // A file to be saved doesn't exist yet, but its folder does.
  return mountedPath(uri).catch(async () => join(await mountedPath(folder), decodeURIComponent(name)))
}

async function mountedPath(uri: string): Promise<string> {
  // The output is parsed, so it must not be translated.
  const env = { ...process.env, LC_ALL: "C.UTF-8" }
  const { stdout } = await promisify(execFile)("gio", ["info", uri], { env })
  const [, path] = /^local path: (.*)$/m.exec(stdout) ?? []
  if (!path) throw new Error(`${uri} has no path.`)
  return path
}
