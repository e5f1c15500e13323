import { randomUUID } from "node:crypto"
import { requireResponsiveDrive } from "../core/files/network-drives.ts"
import { realTarget } from "../core/files/real-path.ts"
import type { ToolCallBlock, ToolResultMessage } from "../protocol/messages.ts"
import type { ToolCall } from "../protocol/run-events.ts"
import { requireFolder } from "../sessions/workspaces.ts"
import { describeCall, isShownAsCall } from "../tools/describe-call.ts"
import { findTool, toolNames } from "../tools/index.ts"
import { matchUnicodeVariant, namedPath } from "../tools/paths.ts"
import type { Tool, ToolContext, ToolResult } from "../tools/tool.ts"
import { truncateMiddle } from "../tools/truncate-middle.ts"
import { unsupportedArguments } from "../tools/unsupported-arguments.ts"
import type { ActiveRun } from "./active-run.ts"
import { emit } from "./emit.ts"
import { errorTextForApplication } from "./error-text-for-application.ts"
import { knownVersion } from "./file-versions.ts"
import { recordCallStart } from "./interrupted-tool-calls.ts"
import { requirePermission } from "./permissions.ts"
import { releaseSlotAfterDelay } from "./run-queue.ts"

const maxResultLength = 64 * 1024

/** Runs one tool call. Errors become its result, so that the model can react to them. */
export async function runTool(run: ActiveRun, block: ToolCallBlock, parseError?: string) {
  const startedAt = Date.now()
  const tool = findTool(block.name)
  const call = describeCall(block, run.cwd)
  const isShown = isShownAsCall(block.name)
  if (isShown) emit(run, { type: "tool started", ...call })

  const result = await execute(run, tool, call, parseError).catch((error): ToolResult => {
    const text =
      run.abortController.signal.reason === "user" ? "Stopped by the user" : errorTextForApplication(error)
    return { content: [{ type: "text", text }], isError: true }
  })
  const isError = result.isError ?? false
  // Leaves the call without a result, as a crash would: the next start then knows that it was interrupted.
  if (run.abortController.signal.reason === "gateway stops") run.abortController.signal.throwIfAborted()
  const message: ToolResultMessage = {
    role: "toolResult",
    id: randomUUID(),
    timestamp: Date.now(),
    toolCallId: block.id,
    toolName: block.name,
    content: result.content.map(part =>
      part.type === "text" ? { ...part, text: truncateMiddle(part.text, maxResultLength) } : part,
    ),
    isError,
    details: {
      ...result.details,
      status: isError ? "failed" : "completed",
      durationMs: Date.now() - startedAt,
    },
  }
  emit(run, { type: "message", message })
  if (isShown)
    emit(run, { type: "tool ended", ...call, content: message.content, isError, details: message.details! })
  return message
}

async function execute(
  run: ActiveRun,
  tool: Tool | undefined,
  call: ToolCall,
  parseError?: string,
): Promise<ToolResult> {
  if (run.isGuest) throw new Error("There are no tools in this chat")
  const offeredTools = toolNames(run.origin)
  if (!tool || !offeredTools.includes(call.name))
    throw new Error(`There is no tool "${call.name}", only ${offeredTools.join(", ")}`)
  if (parseError) throw new Error(`invalid arguments: ${parseError}`)
  const input = tool.input.safeParse(call.input)
  const reasons = input.success
    ? unsupportedArguments(tool.name, call.input, input.data as object)
    : input.error.issues.map(issue => `${issue.path.join(".") || "input"}: ${issue.message}`)
  if (!input.success || reasons.length) throw new Error(`invalid arguments: ${reasons.join("; ")}`)
  let targets: string[] = []
  const context: ToolContext = {
    run,
    callId: call.toolCallId,
    cwd: run.cwd,
    signal: run.abortController.signal,
    showOutput: output => emit(run, { type: "tool output", ...call, output }),
    showPlan: entries => emit(run, { type: "plan", entries }),
    showApproval: status => emit(run, { type: "approval", status, ...call }),
    knownVersion: path => knownVersion(run, path),
    mayChange(path) {
      // Most USB sticks ignore case: Linux may then say `Thesis` where the model has written `thesis`.
      const target = realTarget(path).toLowerCase()
      return targets.some(one => one.toLowerCase() === target)
    },
  }
  const folder = namedPath(String(call.input.cwd ?? "."), run.cwd)
  // Mostly the same path several times, and each check takes a moment.
  const paths = new Set([run.cwd, folder, ...call.locations])
  await Promise.all(Array.from(paths, path => requireResponsiveDrive(path)))
  // Corrects Unicode variants in the names, so that the user is asked about the files that the tool will find.
  call.locations = call.locations.map(matchUnicodeVariant)
  const risk = tool.check?.(input.data, context)
  if (tool.writes) targets = call.locations.map(realTarget)
  await requirePermission(run, tool, call, targets, risk)
  // While the user reads the question, a colleague can put a link in the place of a shared file or folder (a race).
  const replacedPath = call.locations.find(
    (path, index) => targets[index] && realTarget(path) !== targets[index],
  )
  if (replacedPath)
    throw new Error(`${replacedPath} has just been replaced by somebody else, and was left so.`)
  requireFolder(run.cwd)
  recordCallStart(run, tool, call.toolCallId)
  run.waitsFor = "tool"
  const reclaimSlot = releaseSlotAfterDelay(run)
  try {
    const output = await tool.run(input.data, context)
    return typeof output === "string" ? { content: [{ type: "text", text: output }] } : output
  } finally {
    reclaimSlot()
    run.waitsFor = undefined
  }
}
