/*
 * Defines the chat page samples that can be picked by name. Timelines are built once as constants
 * when the module loads, while each sample is a function, so its session is made only when it is
 * asked for and the start time that `running` sets is counted from that moment. A sample usually
 * wraps a timeline with `running`, `finished` or `shown` and adds what the page needs around it,
 * such as a button to press or a draft. The media and legacy samples are spread in last, so one of
 * them would replace a sample of the same name above.
 */
import type { AcpRunRecoveryEnvelope } from "../../../common/acp-events.ts"
import type { AcpTimeline } from "../../acp/timeline/types.ts"
import type { ComposerAttachment } from "../../chat-view/composer/draft-types.ts"
import { legacyChatStates } from "./legacy-chat.ts"
import { mediaStates } from "./media.ts"
import type { ChatStateSample } from "./sample.ts"
import {
  build,
  editStyles,
  failedBuild,
  finished,
  longReply,
  plan,
  promptIds,
  readStyles,
  replyText,
  running,
  sessionKey,
  shown,
  thought,
  timelineOf,
  turn,
  withPermission,
} from "./transcripts.ts"

/**
 * Differs from `working` only by the thought at the start. Both end with a full reply text, so
 * whether a turn looks done or in progress depends on the session around the timeline.
 */
const replied = timelineOf([turn(thought, readStyles, editStyles, build, replyText)])
const working = timelineOf([turn(readStyles, editStyles, build, replyText)])

/**
 * Ties the recovery to the last prompt of the timeline, so the timeline must contain at least one;
 * otherwise `messageId` would be undefined in spite of the `!`.
 */
const recovery = (timeline: AcpTimeline, state: AcpRunRecoveryEnvelope["state"]): AcpRunRecoveryEnvelope => ({
  sessionKey,
  generation: 1,
  messageId: promptIds(timeline).at(-1)!,
  originRunId: "run",
  runId: "run",
  state,
  attempt: 1,
})

/**
 * The file name doubles as the id, so the names within one sample must differ. An error text is
 * added only for the status "error"; for the others, `false` is spread, which adds no key.
 */
const attachment = (fileName: string, status: ComposerAttachment["status"]): ComposerAttachment => ({
  id: fileName,
  fileName,
  mimeType: "text/markdown",
  fileSize: 48_200,
  stagedPath: `/staging/${fileName}`,
  preview: null,
  status,
  ...(status === "error" && { error: "No such file" }),
})

/**
 * The second prompt has no reply, so `lastPromptId` names a prompt that is still unanswered. The
 * "queued" and "failed" samples attach their delivery status to it.
 */
const twoPrompts = timelineOf([turn(replyText), { prompt: "And now the same for the footer?", reply: [] }])
const lastPromptId = promptIds(twoPrompts).at(-1)!
/**
 * Comes to 336 letters without a space, so a line can't be broken between words.
 */
const longWord = "Donaudampfschifffahrtsgesellschaftskapitän".repeat(8)
/**
 * The header, the delimiter row and the values must have the same number of cells, here 12, or
 * Markdown doesn't see a table. Headings count from 1 and values from 0, so "Column 1" stands
 * above "a value of some length 0".
 */
const wideTable = [
  `| ${Array.from({ length: 12 }, (_, column) => `Column ${column + 1}`).join(" | ")} |`,
  `|${"---|".repeat(12)}`,
  `| ${Array.from({ length: 12 }, (_, column) => `a value of some length ${column}`).join(" | ")} |`,
].join("\n")

/**
 * Covers several cases in one text: a note that is cited twice, definitions that stand before the
 * last paragraph instead of at the end, and log lines in a code block that look like definitions
 * but have to stay code.
 */
const footnotes = `The build stops[^disk] while it writes its log[^log]:

\`\`\`
[INFO]: 412 files
[ERROR]: disk is nearly full
\`\`\`

[^disk]: There are 12 MB left on \`/home\`.
[^log]: The last lines of \`build.log\` are missing.

The same happened last week[^disk], when the samples were copied to this machine. Delete the old ones with \`npm run clean\`, then start it again. It takes about ten minutes.`

/** All states of the chat page, by name. */
export const chatStates: Record<string, () => ChatStateSample> = {
  /** The image in the README, `chat.png`. */
  readme: () => ({ session: finished(replied), press: "acp.expandToolGroup", hidesUnavailableChats: true }),
  loading: () => ({ gateway: "starting", isNew: false }),
  empty: () => ({ isNew: true }),
  // A turn without steps leaves a prompt with an empty reply, so the session is running with
  // nothing to show for it yet.
  thinking: () => ({ session: running(timelineOf([turn()])) }),
  // Nothing more arrives here: the reply is already complete in the timeline, and only `running`
  // makes it count as unfinished.
  streaming: () => ({ session: running(working) }),
  "long-answer": () => ({ session: finished(timelineOf([turn(longReply)])) }),
  "tool-group-open": () => ({ session: finished(replied), press: "acp.expandToolGroup" }),
  "tool-group-folded": () => ({ session: finished(replied) }),
  "tool-open": () => ({
    session: finished(timelineOf([turn(readStyles, replyText)], true)),
    press: "styles/pricing.css",
  }),
  "tool-error": () => ({
    session: finished(timelineOf([turn(failedBuild, replyText)], true)),
    press: "npm run build",
  }),
  plan: () => ({ session: running(timelineOf([turn(thought, plan, readStyles)])) }),
  // The key doesn't shadow the imported step of the same name, so `thought` inside the call is
  // still the import. The same holds for `plan` and `footnotes`.
  thought: () => ({ session: finished(timelineOf([turn(thought, replyText)])) }),
  "graph-open": () => ({ session: finished(replied), press: "·" }),
  "permission-pending": () => ({ session: running(withPermission(working, "pending")) }),
  "permission-answered": () => ({
    session: finished(
      withPermission(
        withPermission(withPermission(working, "selected", "once"), "selected", "no"),
        "cancelled",
      ),
    ),
  }),
  "cut-reply": () => ({
    session: finished(working, {
      promptDeliveries: {
        [promptIds(working).at(-1)!]: { status: "failed", error: "chat:acp.runCancelled" },
      },
    }),
  }),
  queued: () => ({
    session: running(twoPrompts, { promptDeliveries: { [lastPromptId]: { status: "queued" } } }),
  }),
  // Uses `shown` instead of `finished`, which would give the failed prompt a completed timing of
  // 42 s.
  failed: () => ({
    session: shown(twoPrompts, {
      promptDeliveries: {
        [lastPromptId]: { status: "failed", error: "The response was stopped before completion." },
      },
    }),
  }),
  // Sets both the flag and the envelope. The envelope is made from the same timeline as the
  // session, so its message id is the one that `running` gives a timing.
  recovering: () => ({
    session: running(working, { recovering: true, recovery: recovery(working, "recovering") }),
  }),
  // Here the turn has ended, so the session isn't sending and the `recovering` flag isn't set;
  // only the envelope tells of the recovery.
  blocked: () => ({ session: finished(working, { recovery: recovery(working, "blocked") }) }),
  "prompt-error": () => ({
    session: finished(replied),
    draft: "And now the same for the footer?",
    press: "composer.send",
    refusal: "ollama could not be reached at 127.0.0.1:11434",
  }),
  "load-error": () => ({ session: shown(replied, { error: "ACP session load failed" }) }),
  "workspace-unavailable": () => ({ workspacePath: "/home/anna/gone" }),
  "workspace-unavailable-new": () => ({ workspacePath: "/home/anna/gone", isNew: true }),
  "gateway-starting": () => ({ session: finished(replied), gateway: "starting" }),
  "gateway-stopped": () => ({ gateway: "stopped" }),
  // Shows one attachment in each of three statuses at once; only the last one carries an error
  // text.
  attachments: () => ({
    session: finished(replied),
    draft: "Please compare these",
    attachments: [
      attachment("notes.md", "ready"),
      attachment("A report of the whole year.pdf", "staging"),
      attachment("missing.txt", "error"),
    ],
  }),
  "question-directory": () => ({
    session: finished(
      timelineOf([turn(replyText), { prompt: "And now the same for the footer?", reply: [replyText] }]),
    ),
    press: "questionDirectory.title",
  }),
  "model-menu": () => ({ session: finished(replied), press: "qwen3-coder" }),
  "agent-menu": () => ({ session: finished(replied), press: "composer.pickAgent" }),
  "workspace-menu": () => ({ isNew: true, press: "site-redesign" }),
  "long-word": () => ({
    session: finished(
      timelineOf([{ prompt: longWord, reply: [readStyles, { text: `${longWord}\n\n\`${longWord}\`` }] }]),
    ),
  }),
  // The session is running, so the footnotes are shown as part of a reply that is still being
  // written.
  footnotes: () => ({ session: running(timelineOf([turn({ text: footnotes })])) }),
  "wide-table": () => ({ session: finished(timelineOf([turn({ text: wideTable })])) }),
  ...mediaStates,
  ...legacyChatStates,
}
