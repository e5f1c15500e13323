import { version } from "../core/version.ts"
import { channelName } from "../features/channels/channel-list.ts"
import { channelsStatus } from "../features/channels/channels-status.ts"
import { cachedJobs } from "../features/cron/jobs-file.ts"
import { serverState } from "../server/server-state.ts"
import { card } from "./card.ts"
import { html } from "./html.ts"
import { timeText } from "./time-text.ts"

const maxTasks = 10

export async function renderOverview() {
  const { channelAccounts } = await channelsStatus(false)
  const accounts = Object.entries(channelAccounts).flatMap(([id, all]) =>
    all.map(account => ({ ...account, channel: channelName(id) })),
  )
  const tasks = cachedJobs()
    .flatMap(({ name, enabled, state: { nextRunAtMs } }) =>
      enabled && nextRunAtMs ? { name, nextRunAtMs } : [],
    )
    .sort((one, other) => one.nextRunAtMs - other.nextRunAtMs)
    .slice(0, maxTasks)

  return html`
    <h1>Overview</h1>
    <p class="lead">Version ${version}, ${serverState.ready ? `running since ${timeText(serverState.startedAt)}` : "starting"}.</p>
    <h2>Channels</h2>
    ${card(accounts.map(channelRow), "No messenger is set up.")}
    <h2>Next tasks</h2>
    ${card(tasks.map(taskRow), "No task is planned.")}`
}

type Account = { channel: string; name?: string; accountId: string; connected: boolean; lastError?: string }

const channelRow = ({ channel, name, accountId, connected, lastError }: Account) => html`
  <li>
    <div>
      <strong>${channel}</strong> <small>${name ?? accountId}</small>
      ${lastError && html`<div class="fault">${lastError}</div>`}
    </div>
    ${connected ? html`<span class="badge ok">Connected</span>` : html`<span class="badge">Not connected</span>`}
  </li>`

const taskRow = ({ name, nextRunAtMs }: { name: string; nextRunAtMs: number }) => html`
  <li><strong>${name || "Unnamed task"}</strong><small>${timeText(nextRunAtMs)}</small></li>`
