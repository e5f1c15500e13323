/*
 * Turns short descriptions of a conversation into the timelines and sessions that the samples
 * show. Steps are collected into turns, `timelineOf` sends their updates through the app's own
 * reducer, and `shown` puts the timeline into a session. `running` and `finished` build on `shown`
 * and add timings, which they key by the ids that `promptIds` reads from the timeline. All parts
 * share one session key and one folder.
 */
import { emptySession } from "../../acp/session/session-store.ts"
import type { AcpSessionState } from "../../acp/session/types.ts"
import { reduceAcpSessionUpdates } from "../../acp/timeline/reducer.ts"
import { createEmptyAcpTimeline, upsertTimelineItem } from "../../acp/timeline/timeline.ts"
import type { AcpPermissionItem, AcpTimeline } from "../../acp/timeline/types.ts"
import { type SampleChat, type SampleStep, samplePlan, sampleUpdates } from "../sample-chats.ts"
import { sampleTexts } from "../sample-texts.ts"

/**
 * The updates, the empty timeline, the session and the recovery envelopes all take the key from
 * here, so they agree on which chat they belong to.
 */
export const sessionKey = "agent:main:states"
export const workspacePath = "/home/anna/site-redesign"

const prompt =
  "The pricing table breaks below 900 px. Please rebuild it with CSS grid and keep the class names."
export const readStyles: SampleStep = {
  tool: {
    name: "read",
    input: { path: "styles/pricing.css" },
    output: ".pricing { display: table; }\n".repeat(4),
  },
}
export const editStyles: SampleStep = {
  tool: { name: "edit", input: { path: "styles/pricing.css" }, output: "Changed styles/pricing.css" },
}
export const build: SampleStep = {
  tool: { name: "exec", input: { command: "npm run build" }, output: "Built in 2.1 s" },
}
/**
 * Runs the same command as `build`, but its result is marked as an error.
 */
export const failedBuild: SampleStep = {
  tool: {
    name: "exec",
    input: { command: "npm run build" },
    output: "styles/pricing.css:12: unknown property 'gird-template-columns'",
    isError: true,
  },
}
export const replyText: SampleStep = {
  text: "The grid uses `repeat(auto-fit, minmax(220px, 1fr))`, so the cards stack on their own and no media query is needed.",
}
/**
 * The blank lines between the texts make each of them start a new Markdown block.
 */
export const longReply: SampleStep = { text: sampleTexts.join("\n\n") }
export const plan = samplePlan
export const thought: SampleStep = {
  thought: "The class names are used by the tests as well, so only the rules may change.",
}

type Turns = SampleChat["turns"]
/**
 * Uses the same prompt for every turn. A sample that needs another prompt writes the turn as an
 * object instead.
 */
export const turn = (...reply: SampleStep[]): Turns[number] => ({ prompt, reply })

/** Returns the timeline of a live chat, or of one that was loaded if `isHistorical` is set. */
export function timelineOf(turns: Turns, isHistorical = false): AcpTimeline {
  // Takes `historical` out of every update and puts it back only if the timeline should be a
  // loaded one and the update had it. For a live chat the key is absent, not merely undefined.
  const updates = sampleUpdates({ sessionKey, cwd: workspacePath, turns }).map(({ historical, ...update }) =>
    isHistorical && historical ? { ...update, historical } : update,
  )
  return reduceAcpSessionUpdates(createEmptyAcpTimeline(sessionKey, 1), updates)
}

/**
 * Status and option are part of the ids, so several permissions can stand in one timeline:
 * "permission:selected:once" and "permission:selected:no" are two items. Two calls with the same
 * status and option would share an id.
 */
export function withPermission(
  timeline: AcpTimeline,
  status: AcpPermissionItem["status"],
  selectedOptionId?: string,
): AcpTimeline {
  return upsertTimelineItem(timeline, {
    kind: "permission",
    id: `permission:${status}:${selectedOptionId}`,
    requestId: `request:${status}:${selectedOptionId}`,
    title: 'Run "npm run deploy:preview"?',
    options: [
      { optionId: "once", name: "Allow once", kind: "allow_once" },
      { optionId: "always", name: "Allow npm run deploy:preview in this chat", kind: "allow_always" },
      { optionId: "no", name: "Reject", kind: "reject_once" },
    ],
    status,
    ...(selectedOptionId && { selectedOptionId }),
  })
}

/**
 * Follows `itemOrder`, so the last id belongs to the latest prompt, which callers rely on with
 * `at(-1)`. Ids without an item and items that aren't user messages yield an empty list, which
 * `flatMap` drops.
 */
export const promptIds = ({ itemOrder, itemsById }: AcpTimeline) =>
  itemOrder.flatMap(id => {
    const item = itemsById.get(id)
    return item?.kind === "message-segment" && item.role === "user" ? [item.messageId] : []
  })

type Changes = Partial<AcpSessionState>

const place = { sessionKey, workspaceRoot: workspacePath, cwd: workspacePath }
/**
 * The changes come last and win over the defaults. They replace whole fields: passing
 * `promptDeliveries`, for example, sets the entire map.
 */
export const shown = (timeline: AcpTimeline, changes: Changes = {}): AcpSessionState => ({
  ...emptySession(place),
  generation: 1,
  timeline,
  ...changes,
})

/** Returns a session whose last prompt is being answered. */
export function running(timeline: AcpTimeline, changes: Changes = {}): AcpSessionState {
  // Sets the start 18 s before the call, so the turn seems to have been running for a while. The
  // timeline needs a prompt, as the timing is stored under the id of the last one.
  const timing = { source: "live", status: "running", startedAtMs: Date.now() - 18_000 } as const
  return shown(timeline, {
    sending: true,
    turnTimingsByUserMessageId: { [promptIds(timeline).at(-1)!]: timing },
    ...changes,
  })
}

export function finished(timeline: AcpTimeline, changes: Changes = {}): AcpSessionState {
  const timing = { source: "live", status: "complete", durationMs: 42_000 } as const
  // Gives every prompt the same duration of 42 s. A timeline without prompts yields an empty map.
  const timings = Object.fromEntries(promptIds(timeline).map(id => [id, timing]))
  return shown(timeline, { turnTimingsByUserMessageId: timings, ...changes })
}
