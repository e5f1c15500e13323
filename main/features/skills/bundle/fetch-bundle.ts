import { execFile } from "node:child_process"
import { hash } from "node:crypto"
import { rm, writeFile } from "node:fs/promises"
import { join } from "node:path"
import { promisify } from "node:util"
import { logger } from "../../../core/logger.ts"
import { messageOf } from "../../../core/text-of.ts"
import { proxyAwareFetch } from "../../../network/proxy-aware-fetch.ts"
import { skillBundleSetting } from "../endpoints.ts"
import { listFiles } from "../list-files.ts"

export const branch = "main"
const timeoutMs = 45_000

export const repository = () => [skillBundleSetting("owner"), "lumarix-skill"].filter(Boolean).join("/")

/** Downloads the bundle, and unpacks it into the folder if it has the expected digest. */
export async function fetchBundle(folder: string): Promise<void> {
  const url = `${skillBundleSetting("download")}/${repository()}/tar.gz/${branch}`
  const response = await proxyAwareFetch(url, { signal: AbortSignal.timeout(timeoutMs) })
  if (!response.ok) throw new Error(`The request to ${url} failed (${response.status})`)
  const bundle = Buffer.from(await response.arrayBuffer())
  if (hash("sha256", bundle) !== skillBundleSetting("sha256").toLowerCase()) {
    throw new Error("The skill bundle is not the expected one: its SHA-256 differs")
  }
  const file = join(folder, "_skill-bundle.tar.gz")
  try {
    await writeFile(file, bundle)
    await extract(file, folder)
  } finally {
    await rm(file, { force: true })
  }
  // Throws if the bundle contains a link, which copying would follow.
  await listFiles(folder)
}

async function extract(file: string, folder: string): Promise<void> {
  const run = (program: string) =>
    promisify(execFile)(program, ["-xzf", file, "-C", folder, "--strip-components=1"], { timeout: 120_000 })
  await run("tar").catch(error => {
    if (process.platform !== "win32") throw error
    return run("bsdtar")
  })
}

/** Returns the bundle's version: the latest commit, or the name of the branch if that request fails. */
export async function findVersion(): Promise<string> {
  const url = `${skillBundleSetting("api")}/repos/${repository()}/commits/${encodeURIComponent(branch)}`
  try {
    const headers = { accept: "application/vnd.github.v3+json", "user-agent": "Tessro" }
    const response = await proxyAwareFetch(url, { headers, signal: AbortSignal.timeout(timeoutMs) })
    if (!response.ok) throw new Error(`status ${response.status}`)
    const { sha } = (await response.json()) as { sha?: unknown }
    if (typeof sha !== "string" || !sha.trim()) throw new Error("the reply names no commit")
    return sha.trim()
  } catch (error) {
    logger.warn(`Failed to look up the latest commit of ${repository()}: ${messageOf(error)}`)
    return branch
  }
}
