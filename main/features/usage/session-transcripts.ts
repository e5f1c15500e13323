import { readdir, stat } from "node:fs/promises"
import { join } from "node:path"
import { sessionsDirOf } from "../../chat/sessions/session-index.ts"
import { listAgentFolders } from "../../gateway/config/agent-folders.ts"
import { listAgentIds } from "../../providers/gateway-files/agent-files.ts"

interface SessionTranscript {
  filePath: string
  sessionId: string
  agentId: string
  mtimeMs: number
}

/** Lists the transcripts of all agents, the most recently changed first. Leaves out unreadable ones. */
export async function listSessionTranscripts(): Promise<SessionTranscript[]> {
  const agents = await Promise.all((await listUsageAgentIds()).map(transcriptsOf))
  return agents.flat().sort((one, other) => other.mtimeMs - one.mtimeMs)
}

/** Includes deleted agents, whose folders can still have transcripts. */
async function listUsageAgentIds(): Promise<string[]> {
  const configured = await listAgentIds().catch(() => [])
  return [...new Set([...configured, ...(await listAgentFolders())])]
}

async function transcriptsOf(agentId: string): Promise<SessionTranscript[]> {
  const directory = sessionsDirOf(agentId)
  const names = await readdir(directory).catch(() => [])
  const found = names.map(async name => {
    const sessionId = sessionIdFromTranscriptName(name)
    if (!sessionId) return []
    const filePath = join(directory, name)
    const file = await stat(filePath).catch(() => undefined)
    return file ? [{ filePath, sessionId, agentId, mtimeMs: file.mtimeMs }] : []
  })
  return (await Promise.all(found)).flat()
}

/**
 * Accepts a chat's own file, the archive of a task's old runs (".reset."), and what other versions of the gateway left
 * of a chat that was reset or deleted. Returns undefined for any other file.
 */
function sessionIdFromTranscriptName(name: string): string | undefined {
  if (!name.endsWith(".jsonl") && !name.includes(".jsonl.reset.")) return undefined
  return name
    .replace(/\.reset\..*$/, "")
    .replace(/\.deleted\.jsonl$/, "")
    .replace(/\.jsonl$/, "")
}
